import { ApiError, isApiError, isRecord, isRefused } from "#core/api/api-error.ts";
import { inSteps } from "#core/api/write-line.ts";
import { isSame } from "./values.ts";

const isGone = (error: unknown) => isApiError(error) && error.status === 404;

/** What of a record can't be changed. If that is corrected, the record is removed and made anew. */
interface Fixed<Body, Made> {
  fixedOf: (body: Body) => unknown;
  remove: (made: Made) => Promise<unknown>;
}

/**
 * A `send` for a form that makes a new record, in as many presses as that takes. If an answer got lost and the values
 * were corrected since, the very request is repeated, which makes nothing twice, and then what it made is changed. Not
 * for what can't be taken back, such as an invitation.
 */
export function createOnce<Body, Made>(
  create: (body: Body) => Promise<Made>,
  change: (made: Made, body: Body) => Promise<unknown>,
  /** What is still to be done with it, such as turning it on. */
  finish?: (made: Made, body: Body) => Promise<unknown>,
  fixed?: Fixed<Body, Made>,
): (body: Body) => Promise<Made> {
  interface Begun {
    body: Body;
    made?: { record: Made };
  }
  /** Of a press that didn't come to its end. */
  let begun: Begun | undefined;

  async function make(it: Begun): Promise<{ record: Made }> {
    it.made ??= { record: await create(it.body) };
    return it.made;
  }
  const leftNothing = (it: Begun, error: unknown) => (it.made ? isGone(error) : isRefused(error));

  return (body) =>
    inSteps(async (next) => {
      const earlier = begun;
      if (earlier && (earlier.made || !isSame(earlier.body, body))) {
        try {
          const { record } = await make(earlier);
          if (fixed && !isSame(fixed.fixedOf(earlier.body), fixed.fixedOf(body))) {
            await next(() => fixed.remove(record));
            begun = undefined;
          } else {
            const changed = await next(() => change(record, body));
            if (isRecord(changed)) earlier.made = { record: { ...record, ...changed } };
          }
        } catch (error) {
          if (!leftNothing(earlier, error)) throw error;
          begun = undefined;
        }
      }
      begun ??= { body };
      const current = begun;
      try {
        const { record } = await next(() => make(current));
        if (finish) await next(() => finish(record, body));
        begun = undefined;
        return record;
      } catch (error) {
        if (leftNothing(current, error)) begun = undefined;
        throw error;
      }
    });
}

/** Whether a save has made a new record, also in place of the `opened` one. An answer to a change may be empty. */
export const isMade = (answer: unknown, opened?: string) =>
  isRecord(answer) && answer.id !== undefined && answer.id !== opened;

/**
 * The `send` of an editor, which changes the record that it was opened with, or else creates one. If a colleague has
 * deleted that record, the first press says so, and the next makes a new one.
 */
export function changeOrCreate<Opened, Input, Changed, Made>(
  opened: Opened | undefined,
  change: (opened: Opened, input: Input) => Promise<Changed>,
  create: (input: Input) => Promise<Made>,
): (input: Input) => Promise<Changed | Made> {
  let isDeleted = false;
  return async (input) => {
    if (opened === undefined || isDeleted) return create(input);
    try {
      return await change(opened, input);
    } catch (error) {
      if (!isGone(error)) throw error;
      isDeleted = true;
      throw new ApiError(
        "not_found",
        404,
        "Somebody else deleted this meanwhile. What you typed is still here: saving again makes a new one.",
      );
    }
  };
}
