// Loads the entry points named in the arguments, and tells what each one's class is and builds.
import * as marlix from 'marlix';
import { BaseError } from 'marlix/errors';

const classes = {};
for (const entryPoint of process.argv.slice(2)) {
  const [registry, id] = entryPoint.split('/');
  const { [id]: Adapter } = await import(`marlix/${entryPoint}`);
  const exchange = new Adapter();
  classes[entryPoint] = {
    name: Adapter.name,
    id: exchange.id,
    isRegistered: Adapter === (registry === 'pro' ? marlix.pro : marlix)[id],
    isExchange: exchange instanceof marlix.Exchange,
    raisesOwnErrors: raises(() => exchange.market('NO/SUCH')) instanceof BaseError,
  };
}
console.log(JSON.stringify(classes));

function raises(work) {
  try {
    work();
  } catch (error) {
    return error;
  }
}
