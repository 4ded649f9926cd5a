/** Amounts by asset: what is free, or what is free and what is locked. */
export interface Holdings {
  [asset: string]: number | [free: number, locked: number];
}

export interface Credentials {
  key: string;
  /** Empty where the exchange checks none. */
  secret: string;
  passphrase?: string;
}

export interface Account extends Credentials {
  /** The app's exchange id. */
  exchange: string;
  /** Exchanges that know only one wallet show `spot`, and so do unified accounts. */
  wallets: Record<'spot' | 'funding' | 'futures' | 'earn' | 'margin', Holdings>;
  /** How much of these amounts is borrowed, on exchanges that tell it. */
  borrowed?: { [asset: string]: number };
  /** Only where the exchange has both kinds. */
  isUnified?: boolean;
}

export interface Withdrawal {
  id: string;
  exchange: string;
  asset: string;
  /** What the receiver gets. */
  amount: number;
  address: string;
  network: string;
  time: string;
  /** The customer's own name for it. */
  requestId?: string;
}

export interface Fault {
  /** Time that passes before anything else happens. */
  delayMs?: number;
  /**
   * "drop" closes the connection without doing anything, "lose" carries the request out and closes it then, "cut" leaves
   * out the end of the answer, "html" is the block page of a network in between, a number is the status of the answer, an
   * object is the answer itself.
   * "repeat" lets the request arrive twice, as from a client that has lost its connection.
   */
  instead?: 'drop' | 'lose' | 'cut' | 'repeat' | 'html' | 401 | 500 | 503 | object;
  /** The request is carried out before the answer in its place is sent. */
  isCarriedOut?: true;
  /** Strikes only requests whose path contains this text. */
  path?: string;
}

/** Everything that the services answer from. Tests read and change it directly, others over /control. */
export interface WorldState {
  /** By any name; the first account of an exchange has the exchange's id. */
  accounts: { [name: string]: Account };
  /** US dollars for one unit. Every coin in here is traded on every exchange. */
  prices: { [asset: string]: number };
  /** Percent within a day. */
  changes: { [asset: string]: number };
  card: {
    evm: string;
    solana: string;
    tokens: Record<'base' | 'arbitrum' | 'solana', { [token: string]: number }>;
  };
  withdrawals: Withdrawal[];
  suggestions: object[];
  /** The registrations for reminders by device token. */
  reminders: { [token: string]: object };
  /** By the name of the service, as in services/index.ts. */
  faults: { [service: string]: Fault | undefined };
}

export const createState = (): WorldState => ({
  accounts: {},
  prices: { BTC: 60_000, ETH: 3000, SOL: 150, USDC: 1, USDT: 1, EUR: 1.16, CHF: 1.25, GBP: 1.35 },
  changes: { BTC: 2.5, ETH: -1.25, SOL: 4 },
  card: {
    evm: '0x52908400098527886E0F7030069857D2E4169EE7',
    solana: '4Nd1mBQtrMJVYVfKf2PJy9NZUZdTAsp7D4xWLs4gDB4T',
    tokens: { base: { USDC: 0 }, arbitrum: { EURE: 80, USDC: 0, USDT: 0 }, solana: { USDC: 0, USDT: 0 } },
  },
  withdrawals: [],
  suggestions: [],
  reminders: {},
  faults: {},
});

export const createAccount = (exchange: string, credentials: Credentials): Account => ({
  exchange,
  ...credentials,
  wallets: {
    spot: { BTC: [0.25, 0.05], ETH: 2, SOL: 40, USDC: 600 },
    funding: { USDT: 150 },
    futures: { USDT: [300, 100] },
    earn: { ETH: 1.5 },
    margin: { USDT: 50 },
  },
});

/** Exchanges write amounts as text, without exponents. */
export const decimalText = (amount: number): string => amount.toFixed(8).replace(/\.?0+$/, '');

/** One wallet of an account; all amounts are decimal text. */
export function balancesOf(account: Account, wallet: keyof Account['wallets'] = 'spot') {
  return Object.entries(account.wallets[wallet]).map(([asset, holding]) => {
    const [free, locked] = typeof holding === 'number' ? [holding, 0] : holding;
    const borrowed = account.borrowed?.[asset] ?? 0;
    return {
      asset,
      free: decimalText(free),
      locked: decimalText(locked),
      total: decimalText(free + locked),
      borrowed: decimalText(borrowed),
      /** The total without what is borrowed. */
      net: decimalText(free + locked - borrowed),
    };
  });
}

const quotes = ['USDT', 'EUR'];
const fiats = ['EUR', 'CHF', 'GBP'];

/** What an exchange trades: every coin that has a price, in dollars and euros. */
export function pairsOf({ prices, changes }: WorldState) {
  const coins = Object.keys(prices).filter((asset) => !quotes.includes(asset) && !fiats.includes(asset));
  const pairs = coins.flatMap((base) => quotes.map((quote) => [base, quote] as const));
  return [...pairs, ['EUR', 'USDT'] as const].map(([base, quote]) => {
    const last = prices[base]! / prices[quote]!;
    const percentage = changes[base] ?? 0;
    const open = last / (1 + percentage / 100);
    return {
      base,
      quote,
      last: decimalText(last),
      open: decimalText(open),
      change: decimalText(last - open),
      /** 2.5 is a rise by 2.5 %. */
      percentage: decimalText(percentage),
    };
  });
}

/** Takes the amount and the fee from the spot wallet; gives nothing when it holds too little. */
export function withdraw(
  state: WorldState,
  account: Account,
  { fee = 0, ...order }: Omit<Withdrawal, 'id' | 'exchange' | 'time'> & { fee?: number },
): Withdrawal | undefined {
  const { exchange, wallets } = account;
  const holding = wallets.spot[order.asset] ?? 0;
  const [free, locked] = typeof holding === 'number' ? [holding, 0] : holding;
  if (!(order.amount > 0) || free < order.amount + fee) return undefined;
  wallets.spot[order.asset] = [free - order.amount - fee, locked];
  const id = `withdrawal-${state.withdrawals.length + 1}`;
  const withdrawal = { id, exchange, ...order, time: new Date().toISOString() };
  state.withdrawals.push(withdrawal);
  return withdrawal;
}
