import { SettingsLink } from './settings.ts';

/** Decides which proxy a request takes. */
export class ProxiesLink extends SettingsLink {}
