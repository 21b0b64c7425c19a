import { rememberSession, stopUnless } from "#core/session/session-store.ts";
import { type IsOneField, keepEdits } from "./values.ts";

/** A `send` for a record that the service only takes whole. It is read right before, so a colleague's change stays. */
export const sendWhole =
  <Whole, Answer>(read: () => Promise<Whole>, write: (whole: Whole) => Promise<Answer>) =>
  async (change: Partial<Whole> | ((stored: Whole) => Whole)): Promise<Answer> => {
    const isCurrent = rememberSession();
    const stored = await read();
    stopUnless(isCurrent);
    return write(typeof change === "function" ? change(stored) : { ...stored, ...change });
  };

/** A record as somebody left it in an editor, and as they found it. */
export interface Edit<Whole> {
  edited: Whole;
  before: Whole;
}

/** Sends an edited record: only the edited fields overwrite. Of one that is gone, the write's answer tells. */
export const sendEdit = <Whole, Answer>(
  { edited, before }: Edit<Whole>,
  read: () => Promise<NoInfer<Whole> | undefined>,
  write: (whole: Whole) => Promise<Answer>,
  isOneField?: IsOneField,
) =>
  sendWhole(
    async () => (await read()) ?? edited,
    write,
  )((stored) => keepEdits(edited, before, stored, isOneField));

/** A `read` for one record of a list, in the shape in which it is sent. */
export const readListed =
  <Listed extends { id: string }, Whole>(
    list: () => Promise<readonly Listed[]>,
    id: string,
    wholeOf: (record: Listed) => Whole,
  ) =>
  async () => {
    const record = (await list()).find((listed) => listed.id === id);
    return record && wholeOf(record);
  };
