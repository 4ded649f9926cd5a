/**
 * Lists the endpoint paths by group and HTTP method. The literal types kept by `as const` let the
 * endpoint operations be typed from this table, and names in braces are filled from the parameters
 * of a call.
 */
export const api = {
  public: {
    get: ['feeschedules', 'instruments', 'orderbook', 'tickers', 'history', 'historicalfundingrates'],
  },
  private: {
    get: [
      'feeschedules/volumes',
      'openpositions',
      'notifications',
      'accounts',
      'openorders',
      'recentorders',
      'fills',
      'transfers',
      'leveragepreferences',
      'pnlpreferences',
      'assignmentprogram/current',
      'assignmentprogram/history',
    ],
    post: [
      'sendorder',
      'editorder',
      'cancelorder',
      'transfer',
      'batchorder',
      'cancelallorders',
      'cancelallordersafter',
      'withdrawal',
      'assignmentprogram/add',
      'assignmentprogram/delete',
      'orders/status',
    ],
    put: ['leveragepreferences', 'pnlpreferences'],
  },
  charts: { get: ['{price_type}/{symbol}/{interval}'] },
  history: {
    get: [
      'orders',
      'executions',
      'triggers',
      'accountlogcsv',
      'account-log',
      'market/{symbol}/orders',
      'market/{symbol}/executions',
    ],
  },
} as const;

/**
 * Public and private calls share one base address and differ only in signing. The closing slash is
 * needed because sign appends the version and path directly.
 */
export const groupsAt = (host: string) => ({
  public: `${host}/derivatives/api/`,
  private: `${host}/derivatives/api/`,
  charts: `${host}/api/charts/`,
  history: `${host}/api/history/`,
});
