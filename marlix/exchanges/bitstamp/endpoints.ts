/** Each of these coins has an endpoint of its own for withdrawals, and one for its deposit address. */
export const coinIds = `
  bch btc ripple ltc eth xrp xlm pax link usdc omg dai knc mkr zrx gusd aave bat uma snx uni yfi audio crv
  algo comp grt usdt eurt matic sushi chz enj alpha ftt storj axs sand hbar rgt fet skl cel sxp ada slp ftm
  perp dydx gala shib amp sgb avax wbtc ctsi cvx imx nexo ust ant gods rad band inj rly rndr vega 1inch ens
  mana lrc ape mpl euroc sol dot near doge flr dgld ldo wecan trac eurcv pyusd lmwr pepe blur vext cspr vchf
  veur truf wif smt sui jup ondo boba pyth`
  .trim()
  .split(/\s+/);

/** Their operations are found by the coin's id, so they take no part in the types. */
const coinPaths = coinIds.flatMap((id) => [`${id}_withdrawal/`, `${id}_address/`]) as never[];

/**
 * `as const` keeps the paths as literal types, from which `Endpoints<typeof api>` derives the
 * typed operations; `coinPaths`, being `never[]`, adds entries at run time but nothing to those
 * types. The id 'btc' yields 'btc_withdrawal/' and 'btc_address/', so a new coin needs only its id
 * in `coinIds`. Trailing slashes belong to the path and vary between entries, as in 'open_order'
 * and 'order_status/'. They end up in the signed address, so keep them exactly. A parameter
 * without a placeholder travels separately: `market_symbol` sent to 'fees/trading/' goes in the
 * POST body.
 */
export const api = {
  public: {
    get: [
      'ohlc/{pair}/',
      'order_book/{pair}/',
      'ticker/',
      'ticker_hour/{pair}/',
      'ticker/{pair}/',
      'transactions/{pair}/',
      'trading-pairs-info/',
      'markets/',
      'currencies/',
      'eur_usd/',
      'travel_rule/vasps/',
      'funding_rate/{market_symbol}/',
      'funding_rate_history/{pair}/',
    ],
  },
  private: {
    get: [
      'travel_rule/contacts/',
      'contacts/{contact_uuid}/',
      'earn/subscriptions/',
      'earn/transactions/',
      'trade_history/',
      'trade_history/{pair}',
    ],
    post: [
      'account_balances/',
      'account_balances/{currency}/',
      'balance/',
      'balance/{pair}/',
      'user_transactions/',
      'user_transactions/{pair}/',
      'crypto-transactions/',
      'open_order',
      'open_orders/all/',
      'open_orders/{pair}/',
      'replace_order/',
      'order_status/',
      'cancel_order/',
      'cancel_all_orders/',
      'cancel_all_orders/{pair}/',
      'buy/{pair}/',
      'buy/market/{pair}/',
      'buy/instant/{pair}/',
      'sell/{pair}/',
      'sell/market/{pair}/',
      'sell/instant/{pair}/',
      'transfer-to-main/',
      'transfer-from-main/',
      'my_trading_pairs/',
      'fees/trading/',
      'fees/trading/{market_symbol}',
      'fees/withdrawal/',
      'fees/withdrawal/{currency}/',
      'withdrawal-requests/',
      'withdrawal/open/',
      'withdrawal/status/',
      'withdrawal/cancel/',
      'liquidation_address/new/',
      'liquidation_address/info/',
      'btc_unconfirmed/',
      'websockets_token/',
      'revoke_all_api_keys/',
      'get_max_order_amount/',
      'travel_rule/contacts/',
      'earn/subscribe/',
      'earn/subscriptions/setting/',
      'earn/unsubscribe',
      ...coinPaths,
    ],
  },
} as const;
