/** Every endpoint with its cost in units of the rate limit. */
export const api = {
  fund: { v1: { private: { get: { 'account/balance': 1 } } } },
  spot: {
    v1: {
      public: {
        get: {
          'server/time': 1,
          'common/symbols': 1,
          'market/trades': 1,
          'market/depth': 1,
          'market/kline': 1,
          'ticker/24hr': 1,
          'ticker/price': 1,
          'ticker/bookTicker': 1,
        },
      },
      private: {
        get: {
          'trade/query': 1,
          'trade/openOrders': 1,
          'trade/historyOrders': 1,
          'trade/myTrades': 2,
          'account/balance': 2,
          'user/commissionRate': 5,
          'oco/orderList': 5,
          'oco/openOrderList': 5,
          'oco/historyOrderList': 5,
        },
        post: {
          'trade/order': 2,
          'trade/cancel': 2,
          'trade/batchOrders': 5,
          'trade/order/cancelReplace': 5,
          'trade/cancelOrders': 5,
          'trade/cancelOpenOrders': 5,
          'trade/cancelAllAfter': 5,
          'oco/order': 5,
          'oco/cancel': 5,
        },
      },
    },
    v2: { public: { get: { 'market/depth': 1, 'market/kline': 1, 'ticker/price': 1 } } },
    v3: {
      private: {
        get: {
          'get/asset/transfer': 1,
          'asset/transfer': 1,
          'capital/deposit/hisrec': 1,
          'capital/withdraw/history': 1,
        },
        post: { 'post/asset/transfer': 5 },
      },
    },
  },
  swap: {
    v1: {
      public: {
        get: {
          'ticker/price': 1,
          'market/historicalTrades': 1,
          'market/markPriceKlines': 1,
          'trade/multiAssetsRules': 1,
          tradingRules: 1,
        },
      },
      private: {
        get: {
          'trade/fullOrder': 2,
          maintMarginRatio: 2,
          'trade/positionHistory': 2,
          'positionMargin/history': 2,
          'positionSide/dual': 5,
          'trade/batchCancelReplace': 5,
          'twap/openOrders': 5,
          'twap/historyOrders': 5,
          'twap/orderDetail': 5,
          'trade/assetMode': 5,
          'user/marginAssets': 5,
        },
        post: {
          'trade/amend': 2,
          'trade/cancelReplace': 2,
          'trade/closePosition': 2,
          'positionSide/dual': 5,
          'trade/batchCancelReplace': 5,
          'trade/getVst': 5,
          'twap/order': 5,
          'twap/cancelOrder': 5,
          'trade/assetMode': 5,
          'trade/reverse': 5,
          'trade/autoAddMargin': 5,
        },
      },
    },
    v2: {
      public: {
        get: {
          'server/time': 1,
          'quote/contracts': 1,
          'quote/price': 1,
          'quote/depth': 1,
          'quote/trades': 1,
          'quote/premiumIndex': 1,
          'quote/fundingRate': 1,
          'quote/klines': 1,
          'quote/openInterest': 1,
          'quote/ticker': 1,
          'quote/bookTicker': 1,
        },
      },
      private: {
        get: {
          'trade/forceOrders': 1,
          'quote/bookTicker': 1,
          'user/balance': 2,
          'user/positions': 2,
          'user/income': 2,
          'trade/openOrders': 2,
          'trade/openOrder': 2,
          'trade/order': 2,
          'trade/leverage': 2,
          'trade/allOrders': 2,
          'trade/allFillOrders': 2,
          'trade/fillHistory': 2,
          'user/income/export': 2,
          'user/commissionRate': 2,
          'trade/marginType': 5,
        },
        post: {
          'trade/order': 2,
          'trade/batchOrders': 2,
          'trade/closeAllPositions': 2,
          'trade/order/test': 2,
          'trade/getVst': 5,
          'trade/cancelAllAfter': 5,
          'trade/marginType': 5,
          'trade/leverage': 5,
          'trade/positionMargin': 5,
        },
        delete: { 'trade/order': 2, 'trade/batchOrders': 2, 'trade/allOpenOrders': 2 },
      },
    },
    v3: { public: { get: { 'quote/klines': 1 } }, private: { get: { 'user/balance': 2 } } },
  },
  cswap: {
    v1: {
      public: {
        get: {
          'market/contracts': 1,
          'market/premiumIndex': 1,
          'market/openInterest': 1,
          'market/klines': 1,
          'market/depth': 1,
          'market/ticker': 1,
        },
      },
      private: {
        get: {
          'trade/leverage': 2,
          'trade/forceOrders': 2,
          'trade/allFillOrders': 2,
          'trade/openOrders': 2,
          'trade/orderDetail': 2,
          'trade/orderHistory': 2,
          'trade/marginType': 2,
          'user/commissionRate': 2,
          'user/positions': 2,
          'user/balance': 2,
        },
        post: {
          'trade/order': 2,
          'trade/leverage': 2,
          'trade/allOpenOrders': 2,
          'trade/closeAllPositions': 2,
          'trade/marginType': 2,
          'trade/positionMargin': 2,
        },
        delete: { 'trade/allOpenOrders': 2, 'trade/cancelOrder': 2 },
      },
    },
  },
  contract: { v1: { private: { get: { allPosition: 2, allOrders: 2, balance: 2 } } } },
  wallets: {
    v1: {
      private: {
        get: {
          'capital/innerTransfer/records': 1,
          'capital/subAccount/innerTransfer/records': 1,
          'capital/deposit/subHisrec': 2,
          'capital/config/getall': 5,
          'capital/deposit/address': 5,
          'capital/subAccount/deposit/address': 5,
          'capital/deposit/riskRecords': 5,
        },
        post: {
          'capital/subAccountInnerTransfer/apply': 2,
          'capital/deposit/createSubAddress': 2,
          'capital/withdraw/apply': 5,
          'capital/innerTransfer/apply': 5,
        },
      },
    },
  },
  subAccount: {
    v1: {
      private: {
        get: { assets: 2, allAccountBalance: 2, list: 10 },
        post: { 'apiKey/create': 2, 'apiKey/edit': 2, 'apiKey/del': 2, create: 10, updateStatus: 10 },
      },
    },
  },
  account: {
    v1: {
      private: {
        get: { uid: 1, 'apiKey/query': 2, allAccountBalance: 2, 'account/apiPermissions': 5 },
        post: { 'innerTransfer/authorizeSubAccount': 1 },
      },
    },
    transfer: {
      v1: {
        private: {
          get: { 'subAccount/asset/transferHistory': 1 },
          post: { 'subAccount/transferAsset/supportCoins': 1, 'subAccount/transferAsset': 1 },
        },
      },
    },
  },
  user: {
    auth: {
      private: { post: { userDataStream: 2 }, put: { userDataStream: 2 }, delete: { userDataStream: 2 } },
    },
  },
  copyTrading: {
    v1: {
      private: {
        get: {
          'swap/trace/currentTrack': 2,
          'PFutures/traderDetail': 2,
          'PFutures/profitHistorySummarys': 2,
          'PFutures/profitDetail': 2,
          'PFutures/tradingPairs': 2,
          'spot/traderDetail': 2,
          'spot/profitHistorySummarys': 2,
          'spot/profitDetail': 2,
          'spot/historyOrder': 2,
        },
        post: {
          'swap/trace/closeTrackOrder': 2,
          'swap/trace/setTPSL': 2,
          'PFutures/setCommission': 2,
          'spot/trader/sellOrder': 10,
        },
      },
    },
  },
  api: {
    v3: {
      private: {
        get: {
          'asset/transfer': 1,
          'capital/deposit/hisrec': 1,
          'capital/withdraw/history': 1,
          'asset/transferRecord': 5,
        },
        post: { 'post/asset/transfer': 1 },
      },
    },
    asset: { v1: { private: { post: { transfer: 5 } }, public: { get: { 'transfer/supportCoins': 5 } } } },
  },
  agent: {
    v1: {
      private: {
        get: {
          'account/inviteAccountList': 5,
          'reward/commissionDataList': 5,
          'account/inviteRelationCheck': 5,
          'asset/depositDetailList': 5,
          'reward/third/commissionDataList': 5,
          'asset/partnerData': 5,
          'commissionDataList/referralCode': 5,
          'account/superiorCheck': 5,
        },
      },
    },
  },
};
