/*
 * Writes suggestions and reminder registrations into the world state, where tests can read them,
 * and gives a registration back by its token.
 */
import { Refusal, type Service } from '../service.ts';

/** Takes suggestions for exchanges, and keeps who wants to be reminded of an empty card. */
export const maker: Service = {
  public: {
    'POST /api/tallora/request-exchange': ({ state, request: { fields } }) => {
      if (!fields.token || !fields.exchange)
        throw new Refusal(400, { error: 'token and exchange are needed' });
      state.suggestions.push(fields);
      return { ok: true };
    },
    'GET /api/tallora/wacht': ({ state, request: { params } }) =>
      state.reminders[params.token] ?? { aktiv: false },
    'POST /api/tallora/wacht': ({ state, request: { fields } }) => {
      // The type is checked, not the truth value, so that `false` gets through and can switch a
      // reminder off.
      if (!fields.token || typeof fields.aktiv !== 'boolean') {
        throw new Refusal(400, { error: 'token and aktiv are needed' });
      }
      const { token, ...reminder } = fields;
      // Replaces an earlier registration completely; nothing is merged.
      state.reminders[token] = reminder;
      return reminder;
    },
  },
};
