import { DescriptionLink } from './description.ts';

/** Reads settings: options, market types, margin modes, features. */
export class SettingsLink extends DescriptionLink {}
