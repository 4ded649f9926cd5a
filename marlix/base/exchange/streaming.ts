import { OrderWrappersLink } from './orderWrappers.ts';

/** Streaming: one client per URL, subscriptions and what they deliver. */
export class StreamingLink extends OrderWrappersLink {}
