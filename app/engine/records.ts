/** One stored exchange connection. Its secrets exist nowhere else. */
export interface ConnectionRecord {
  id: string;
  /** The app's exchange id, one of the catalogue. */
  exchange: string;
  label: string;
  apiKey: string;
  apiSecret: string;
  passphrase?: string;
  createdAt: string;
  /** Absent while a test runs. */
  lastTestStatus?: 'ok' | 'error';
  lastTestMessage?: string;
  lastTestAt?: string;
}

/** The card's deposit addresses. */
export interface CardAddresses {
  /** Serves Base and Arbitrum. */
  evm?: string;
  solana?: string;
}

/** What device sync and the backup file encrypt. */
export interface SyncPayload {
  connections: ConnectionRecord[];
  /** ISO time that names this state; text order is time order. */
  revision: string;
  bleap?: CardAddresses;
  /** Device sync only: made with the first state of a service and kept by all that follow it. */
  anfang?: string;
}

export type WalletType = 'spot' | 'funding' | 'futures' | 'earn' | 'margin';

/** What one wallet of a connection holds of one asset. */
export interface AssetBalance {
  /** As the source writes it: not always in capitals. */
  asset: string;
  free: number;
  locked: number;
  /** Never 0; below 0 for a debt. */
  total: number;
  walletType: WalletType;
  /** The exchange's own wallet, where the app reads several one by one: a type may have more than one. */
  wallet?: string;
  /** When it was read, if its wallet gave no answer since. */
  readAt?: string;
}

/** All that one fetch of a connection could read. */
export interface BalanceSnapshot {
  connectionId: string;
  exchange: string;
  fetchedAt: string;
  balances: AssetBalance[];
  /** Absent when nothing failed. */
  errors?: string[];
  /** Set when the account's main wallet could not be read, or, after such a failure, an earlier balance was kept. */
  unread?: UnreadReason | 'kept';
  /** Why an earlier balance was kept. */
  keptBecause?: UnreadReason;
  /** When and how the exchange refused the key last; gone once it accepts it. */
  refusal?: { at: string; words: string };
  /** The other wallets that gave no answer, and of which no earlier rows are shown. */
  silentWallets?: string[];
}

/** The exchange refused the key, gave no answer, or answered something else. */
export type UnreadReason = 'refused' | 'silent' | 'failed';

/** What the user is told about something that they asked for. */
export interface Outcome {
  text: string;
  isError: boolean;
}
