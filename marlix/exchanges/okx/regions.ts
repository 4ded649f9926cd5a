/** The sites of other regions trade on spot markets only. */
export const regionalMarkets = { swap: false, future: false, option: false };

/** What else their REST adapters have in common. */
export const regionalDescription = {
  certified: false,
  has: { CORS: undefined, spot: true, margin: undefined },
  features: {
    swap: { linear: undefined, inverse: undefined },
    future: { linear: undefined, inverse: undefined },
  },
};
