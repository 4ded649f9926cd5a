// Stands in for Go's runtime script and lighter's module: each operation answers with what it was given.
Object.assign(globalThis, {
  Go: class {
    importObject = {};

    run() {
      const actions =
        `CreateOrder CreateGroupedOrders ModifyOrder CancelOrder CancelAllOrders Withdraw Transfer
        CreateSubAccount UpdateLeverage UpdateMargin ApproveIntegrator ChangePubKey`.split(/\s+/);
      for (const [index, action] of actions.entries()) {
        /** @param {unknown[]} values */
        const sign = (...values) => ({
          txType: index + 1,
          txInfo: JSON.stringify({ [action]: values }),
          messageToSign: `Sign ${action}`,
        });
        Object.assign(globalThis, { [`Sign${action}`]: sign });
      }
      /** @type {unknown[][]} */
      const lighterClients = [];
      Object.assign(globalThis, {
        lighterClients,
        /** @param {unknown[]} values */
        CreateClient(...values) {
          if (!values[1]) return { error: 'invalid private key' };
          lighterClients.push(values);
          return {};
        },
        /** @param {unknown[]} values */
        CreateAuthToken: (...values) => ({ authToken: `token:${values.join(':')}` }),
        GenerateAPIKey: () => ({ privateKey: 'new-private-key', publicKey: 'new-public-key' }),
      });
      return new Promise(() => {});
    }
  },
});
