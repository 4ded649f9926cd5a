// The approval of a builder's fee, given once: aster, grvt, hyperliquid, lighter and pacifica.
import type { Exchange } from '../../base/exchange.ts';

/**
 * Asks once for the approval of a builder's fee, and notes it in the option `approvedBuilderFee`. Trading goes on
 * without it: a refusal or a failure only switches the option `builderFee` off.
 */
export async function approveBuilderOnce(exchange: Exchange, approve: () => Promise<boolean>): Promise<void> {
  if (exchange.options.approvedBuilderFee === true) return;
  const attempt = async () => {
    const isApproved = await approve().catch((error) => {
      exchange.trace(`${exchange.id} trades without the builder fee: ${error}`);
      return false;
    });
    if (isApproved) exchange.options.approvedBuilderFee = true;
    else exchange.options.builderFee = false;
  };
  // The options hold the outcome, so only an attempt that is under way is shared.
  await exchange.setUpOnce('builderApproval', attempt, () => false);
}
