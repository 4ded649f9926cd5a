import type { CSSProperties } from 'react';

/** Hands the colour of an exchange, a wallet or a slice to the style sheet. */
export const tint = (color: string | undefined) => ({ '--tint': color }) as CSSProperties;
