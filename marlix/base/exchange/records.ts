import { OrdersLink } from './orders.ts';

/** Completes tickers, balances, positions and the further records. */
export class RecordsLink extends OrdersLink {}
