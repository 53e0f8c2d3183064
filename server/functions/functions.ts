/*
 * Answers requests below `/functions/` with functions kept in one map, whose keys are method and
 * path. A request is first matched to its function and its caller's role is checked; only then is
 * the body read, up to a limit that depends on the caller. After that the handler looks up both
 * again, parses the body, checks whom it is about, and runs the function. Refusals are thrown as
 * `CallError` at whichever step finds them, so later steps can rely on the earlier ones.
 */
import type { FastifyRequest } from 'fastify';
import type { IncomingMessage } from 'node:http';
import type { Data } from '#domain/documents';
import { isOtherApp } from '#domain/library/apps';
import { withoutSlashes } from '#domain/paths';
import { isManager, isStaff } from '#domain/roles';
import { type Business, type Call, CallError, type Caller, type CloudFunction, type Functions } from '../business.ts';
import { bearer } from '../accounts/routes.ts';
import { smallBody, takeTurns, textOf, tooLarge } from '../fair-requests.ts';

/** Size limits of calls; parsing larger bodies would block others. Staff may send whole lists. */
const mostOfMember = 1024 * 1024;
const mostOfStaff = 10 * 1024 * 1024;

/** Cloud functions (RPC): what the app calls besides reading and writing documents. */
export function createFunctions(business: Pick<Business, 'http' | 'accounts'>): Functions {
  const { http, accounts } = business;
  const functions = new Map<string, CloudFunction>();

  const functionOf = ({ method, params }: FastifyRequest): CloudFunction => {
    // `/functions/stripe/echo/` sent by POST becomes `POST stripe/echo`, the same form that `add`
    // stores.
    const key = `${method} ${withoutSlashes((params as { '*': string })['*'])}`;
    const found = functions.get(key);
    // Cut, as the path comes from the caller and can be very long.
    if (!found) throw new CallError(404, `There is no function ${key.slice(0, 200)}.`);
    return found;
  };

  http.register(async (routes) => {
    // Who may call is known before any of the body is read.
    routes.addHook('onRequest', async (request) => {
      const found = functionOf(request);
      checkRole(found, accounts.caller(bearer(request)));
    });
    const callerOf = (request: FastifyRequest) => accounts.caller(bearer(request));
    const largestBody = (request: FastifyRequest) => mostFrom(functionOf(request), callerOf(request));
    takeTurns(routes, { callerOf, largestBody });
    // Read as text, as signatures are for the exact bytes.
    routes.removeAllContentTypeParsers();
    routes.addContentTypeParser('*', (request: FastifyRequest, body: IncomingMessage) => {
      const most = largestBody(request);
      // Refuses by the announced length before reading. Without that header the number is NaN, the
      // comparison is false, and `textOf` gets the same limit for what really arrives.
      if (Number(request.headers['content-length']) > most) throw tooLarge();
      return textOf(body, most);
    });

    routes.route({
      method: ['GET', 'POST', 'PUT'],
      url: '/functions/*',
      async handler(request, reply) {
        const found = functionOf(request);
        const caller = callerOf(request);
        // Again, as a role can be taken away while the body arrives.
        checkRole(found, caller);
        // Parsing comes before `checkSubject`, which needs the ids in the body.
        const call = callOf(request, caller);
        checkSubject(found, call);
        const answer = await found.run(call);
        if (answer instanceof Response) {
          // As text: compressing a stream sometimes produces invalid data.
          return reply
            .code(answer.status)
            .headers(Object.fromEntries(answer.headers))
            .send(await answer.text());
        }
        // A function that returns nothing answers `{}`, while `false`, 0 and an empty text are
        // kept.
        return reply.type('application/json; charset=utf-8').send(JSON.stringify(answer ?? {}));
      },
    });
  });

  return {
    all: functions,
    // POST is the default method. Adding the same method and path again replaces the earlier
    // function.
    add(...added) {
      for (const one of added) functions.set(`${one.method ?? 'POST'} ${one.path}`, one);
    },
  };
}

function mostFrom(found: CloudFunction, caller: Caller | null): number {
  if (!caller) return found.mostOfGuest ?? smallBody;
  return isStaff(caller.roles) ? mostOfStaff : mostOfMember;
}

/**
 * A request without a body, such as a GET, counts as empty text. `text` is passed on beside the
 * parsed body for functions that need it unchanged.
 */
function callOf(request: FastifyRequest, caller: Caller | null): Call {
  const text = typeof request.body === 'string' ? request.body : '';
  return { caller, body: parse(text), address: request.ip, text, headers: request.headers };
}

/**
 * No text gives an empty object. Lists, null, numbers and broken JSON all end at the same 400.
 */
function parse(text: string): Data {
  if (!text) return {};
  try {
    const body: unknown = JSON.parse(text);
    if (body !== null && typeof body === 'object' && !Array.isArray(body)) return body;
  } catch {
    // answered below
  }
  throw new CallError(400, 'The body of a call is one JSON object.');
}

function checkRole({ who }: CloudFunction, caller: Caller | null) {
  if (who === 'anyone') return;
  if (!caller) throw new CallError(401, 'Please sign in first.');
  // Refuses both mismatches at once: a person calling a function for apps, and an app calling one
  // for people. For `member` and an app's key, false differs from true, so it is 403.
  if ((who === 'app') !== isOtherApp(caller.uid))
    throw new CallError(403, who === 'app' ? 'Only apps with a key ask for this.' : 'An app with a key has only the library here.');
  if ((who === 'staff' && !isStaff(caller.roles)) || (who === 'manager' && !isManager(caller.roles))) {
    throw new CallError(403, `Only ${who === 'staff' ? 'staff' : 'managers'} may do this.`);
  }
}

function checkSubject({ aboutOthers }: CloudFunction, { caller, body }: Call) {
  // A single value in `uids` is checked like a list of one, so leaving out the brackets doesn't
  // avoid the check. Missing ids and null name nobody.
  const named: unknown[] = [body['uid'], body['user']?.uid, ...(Array.isArray(body['uids']) ? body['uids'] : [body['uids']])];
  if (!isStaff(caller?.roles ?? []) && !aboutOthers && named.some((uid) => uid != null && uid !== caller?.uid)) {
    throw new CallError(403, 'You may do this only for yourself.');
  }
}
