// Stands in for the zkLink signing module: the "signature" is the JSON text of what it was given.

/** @param {string} seed @param {object} contract */
export const signContract = (seed, contract) => JSON.stringify({ seed, ...contract });

/** @param {string} seed @param {object} transfer */
export const signTransfer = async (seed, transfer) => JSON.stringify({ seed, ...transfer });
