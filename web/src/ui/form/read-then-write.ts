import { stopUnless } from "#core/api/api-error.ts";
import { readThenWrite } from "#core/api/save-queue.ts";
import { rememberSession } from "#core/session/session-store.ts";
import { type EditedParts, keepEdits } from "./values.ts";

/**
 * Creates a `send` for a record that the service only accepts as a whole. It reads the record first, to keep changes by
 * colleagues. `record` is the record's id, or its path if it has no id.
 */
export const sendWhole =
  <Whole, Answer>(record: string, read: () => Promise<Whole>, write: (whole: Whole) => Promise<Answer>) =>
  (change: Partial<Whole> | ((stored: Whole) => Whole)): Promise<Answer> => {
    const isCurrent = rememberSession();
    return readThenWrite(record, read, (stored) => {
      stopUnless(isCurrent);
      return write(typeof change === "function" ? change(stored) : { ...stored, ...change });
    });
  };

/** A record with the user's edits, and the same record without them. */
export interface Edit<Whole> {
  edited: Whole;
  before: Whole;
}

/**
 * Sends an edited record, and overwrites only the fields that were edited. In lists of strings, and in lists of records
 * with an `idOf`, it overwrites only the edited entries. Pass actual lists in `edited`, even if the form shows them as
 * text.
 */
export const sendEdit = <Whole, Answer>(
  record: string,
  { edited, before }: Edit<Whole>,
  read: () => Promise<NoInfer<Whole> | undefined>,
  write: (whole: Whole) => Promise<Answer>,
  parts?: EditedParts,
) =>
  sendWhole(
    record,
    // If the record has been deleted, write it anyway, so that the service responds with the right error.
    async () => (await read()) ?? edited,
    write,
  )((stored) =>
    keepEdits(edited, before, stored, {
      ...parts,
      idOf: (entry: never) => (typeof entry === "string" ? entry : parts?.idOf?.(entry)),
    }),
  );

interface ListedKind<Listed, Whole, Made, Changed> {
  list: () => Promise<readonly Listed[]>;
  /** Converts a record to the shape that the editor uses. */
  wholeOf: (record: Listed) => Whole;
  create: (whole: Whole) => Promise<Made>;
  update: (id: string, whole: Whole) => Promise<Changed>;
  parts?: EditedParts;
}

/** Creates a `send` for an editor that changes the `opened` record of a list, or adds a new record. */
export const saveListed =
  <Listed extends { id: string }, Whole, Made, Changed>(
    opened: string | undefined,
    { list, wholeOf, create, update, parts }: ListedKind<Listed, Whole, Made, Changed>,
  ) =>
  (edit: Edit<Whole>): Promise<Made | Changed> =>
    opened === undefined
      ? create(edit.edited)
      : sendEdit(opened, edit, readListed(list, opened, wholeOf), (whole) => update(opened, whole), parts);

/** Creates a `read` for one record of a list. `wholeOf` converts it to the shape in which it is saved. */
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
