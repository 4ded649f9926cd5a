/*
 * Maps each kind of account to the names of the endpoints that place, edit, read, list and cancel
 * its orders or list its trades. Where orders waiting for a trigger may live apart, a table holds
 * two maps, and `endpointOf` chooses between them. `keeperOf` separately tells a request builder
 * which field names the order takes. The two must agree: were a futures account to lose its
 * `trigger` entry, its order would go to the plain endpoint under `algo` names.
 */
import type { Account, FuturesAccount, Routes } from './routing.ts';

/** Some accounts keep orders that wait for a trigger apart from the others. */
export interface OrderRoutes<Accounts extends Account = Account> {
  plain: Routes<Accounts>;
  /**
   * Partial because option, spot and both margin accounts have no entry; a missing one sends the
   * lookup back to `plain`.
   */
  trigger: Partial<Routes>;
}

/** What keeps an order. The names of its ids depend on it. */
export type Keeper = 'book' | 'algo';

const accountsOfFutures = new Set<Account>(['linear', 'inverse', 'portfolioLinear', 'portfolioInverse']);

/**
 * Both conditions must hold for `algo`. A conditional `linear` order therefore carries
 * `clientAlgoId` and `triggerPrice`, while a conditional `spot` order stays with `book` and
 * carries `newClientOrderId` and `stopPrice`.
 */
export const keeperOf = (account: Account, isTrigger: boolean): Keeper =>
  isTrigger && accountsOfFutures.has(account) ? 'algo' : 'book';

export const placing: OrderRoutes = {
  plain: {
    option: 'eapiPrivatePostOrder',
    linear: 'fapiPrivatePostOrder',
    inverse: 'dapiPrivatePostOrder',
    portfolioLinear: 'papiPostUmOrder',
    portfolioInverse: 'papiPostCmOrder',
    portfolioMargin: 'papiPostMarginOrder',
    margin: 'sapiPostMarginOrder',
    spot: 'privatePostOrder',
  },
  trigger: {
    linear: 'fapiPrivatePostAlgoOrder',
    inverse: 'dapiPrivatePostAlgoOrder',
    portfolioLinear: 'papiPostUmAlgoOrder',
    portfolioInverse: 'papiPostCmAlgoOrder',
  },
};

/**
 * Futures accounts only, with no trigger map, so it is indexed directly rather than through
 * `endpointOf`. Spot edits are built as a cancel and replace instead.
 */
export const editing: Routes<FuturesAccount> = {
  linear: 'fapiPrivatePutOrder',
  inverse: 'dapiPrivatePutOrder',
  portfolioLinear: 'papiPutUmOrder',
  portfolioInverse: 'papiPutCmOrder',
};

/**
 * The portfolio trigger names repeat `Algo` where the `linear` and `inverse` ones do not, so a
 * name cannot be derived from its neighbour by swapping the prefix.
 */
export const oneOrder: OrderRoutes = {
  plain: {
    option: 'eapiPrivateGetOrder',
    linear: 'fapiPrivateGetOrder',
    inverse: 'dapiPrivateGetOrder',
    portfolioLinear: 'papiGetUmOrder',
    portfolioInverse: 'papiGetCmOrder',
    portfolioMargin: 'papiGetMarginOrder',
    margin: 'sapiGetMarginOrder',
    spot: 'privateGetOrder',
  },
  trigger: {
    linear: 'fapiPrivateGetAlgoOrder',
    inverse: 'dapiPrivateGetAlgoOrder',
    portfolioLinear: 'papiGetUmAlgoAlgoOrder',
    portfolioInverse: 'papiGetCmAlgoAlgoOrder',
  },
};

export const allOrders: OrderRoutes = {
  plain: {
    option: 'eapiPrivateGetHistoryOrders',
    linear: 'fapiPrivateGetAllOrders',
    inverse: 'dapiPrivateGetAllOrders',
    portfolioLinear: 'papiGetUmAllOrders',
    portfolioInverse: 'papiGetCmAllOrders',
    portfolioMargin: 'papiGetMarginAllOrders',
    margin: 'sapiGetMarginAllOrders',
    spot: 'privateGetAllOrders',
  },
  trigger: {
    linear: 'fapiPrivateGetAllAlgoOrders',
    inverse: 'dapiPrivateGetAllAlgoOrders',
    portfolioLinear: 'papiGetUmAlgoAllAlgoOrders',
    portfolioInverse: 'papiGetCmAlgoAllAlgoOrders',
  },
};

export const openOrders: OrderRoutes = {
  plain: {
    option: 'eapiPrivateGetOpenOrders',
    linear: 'fapiPrivateGetOpenOrders',
    inverse: 'dapiPrivateGetOpenOrders',
    portfolioLinear: 'papiGetUmOpenOrders',
    portfolioInverse: 'papiGetCmOpenOrders',
    portfolioMargin: 'papiGetMarginOpenOrders',
    margin: 'sapiGetMarginOpenOrders',
    spot: 'privateGetOpenOrders',
  },
  trigger: {
    linear: 'fapiPrivateGetOpenAlgoOrders',
    inverse: 'dapiPrivateGetOpenAlgoOrders',
    portfolioLinear: 'papiGetUmAlgoOpenAlgoOrders',
    portfolioInverse: 'papiGetCmAlgoOpenAlgoOrders',
  },
};

/**
 * Shares the trigger map of `oneOrder` by reference: an edit there changes both lookups, and
 * `oneOrder` must be declared first because it is read while the module loads.
 */
export const oneOpenOrder: OrderRoutes<FuturesAccount> = {
  plain: {
    linear: 'fapiPrivateGetOpenOrder',
    inverse: 'dapiPrivateGetOpenOrder',
    portfolioLinear: 'papiGetUmOpenOrder',
    portfolioInverse: 'papiGetCmOpenOrder',
  },
  trigger: oneOrder.trigger,
};

export const cancellingOne: OrderRoutes = {
  plain: {
    option: 'eapiPrivateDeleteOrder',
    linear: 'fapiPrivateDeleteOrder',
    inverse: 'dapiPrivateDeleteOrder',
    portfolioLinear: 'papiDeleteUmOrder',
    portfolioInverse: 'papiDeleteCmOrder',
    portfolioMargin: 'papiDeleteMarginOrder',
    margin: 'sapiDeleteMarginOrder',
    spot: 'privateDeleteOrder',
  },
  trigger: {
    linear: 'fapiPrivateDeleteAlgoOrder',
    inverse: 'dapiPrivateDeleteAlgoOrder',
    portfolioLinear: 'papiDeleteUmAlgoOrder',
    portfolioInverse: 'papiDeleteCmAlgoOrder',
  },
};

export const cancellingAll: OrderRoutes = {
  plain: {
    option: 'eapiPrivateDeleteAllOpenOrders',
    linear: 'fapiPrivateDeleteAllOpenOrders',
    inverse: 'dapiPrivateDeleteAllOpenOrders',
    portfolioLinear: 'papiDeleteUmAllOpenOrders',
    portfolioInverse: 'papiDeleteCmAllOpenOrders',
    portfolioMargin: 'papiDeleteMarginAllOpenOrders',
    margin: 'sapiDeleteMarginOpenOrders',
    spot: 'privateDeleteOpenOrders',
  },
  trigger: {
    linear: 'fapiPrivateDeleteAlgoOpenOrders',
    inverse: 'dapiPrivateDeleteAlgoOpenOrders',
    portfolioLinear: 'papiDeleteUmAlgoAllOpenOrders',
    portfolioInverse: 'papiDeleteCmAlgoAllOpenOrders',
  },
};

/**
 * A single map, since trades are not split by trigger.
 */
export const ownTrades: Routes = {
  option: 'eapiPrivateGetUserTrades',
  linear: 'fapiPrivateGetUserTrades',
  inverse: 'dapiPrivateGetUserTrades',
  portfolioLinear: 'papiGetUmUserTrades',
  portfolioInverse: 'papiGetCmUserTrades',
  portfolioMargin: 'papiGetMarginMyTrades',
  margin: 'sapiGetMarginMyTrades',
  spot: 'privateGetMyTrades',
};

export function endpointOf<Accounts extends Account>(
  { plain, trigger }: OrderRoutes<Accounts>,
  account: Accounts,
  isTrigger: boolean,
) {
  // With `placing`, a triggered `linear` order gives `fapiPrivatePostAlgoOrder`. A triggered
  // `spot` order finds no trigger entry and falls back to `privatePostOrder`, where its type, such
  // as `STOP_LOSS`, says that it waits.
  return (isTrigger ? trigger[account] : undefined) ?? plain[account];
}
