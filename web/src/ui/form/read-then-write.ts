import { stopUnless } from "#core/api/api-error.ts";
import { readThenWrite } from "#core/api/save-queue.ts";
import { rememberSession } from "#core/session/session-store.ts";
import { type EditedParts, keepEdits } from "./values.ts";

/**
 * A `send` for a record that the service only takes whole. It is read right before, so a colleague's change stays.
 * `record` is its id, or its path if it has none.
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

/** A record as somebody left it in an editor, and as they found it. */
export interface Edit<Whole> {
  edited: Whole;
  before: Whole;
}

/**
 * Sends an edited record. Only the edited fields overwrite, and of a list of texts, such as tags, or of records with an
 * `idOf`, only the edited entries. So `edited` holds lists, even if the form holds them as one text.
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
    // If the record is gone, the answer to the write says so.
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
  /** The record as the editor holds it. */
  wholeOf: (record: Listed) => Whole;
  create: (whole: Whole) => Promise<Made>;
  update: (id: string, whole: Whole) => Promise<Changed>;
  parts?: EditedParts;
}

/** The `send` of an editor for a record of a list: changes the `opened` one, or makes a new one. */
export const saveListed =
  <Listed extends { id: string }, Whole, Made, Changed>(
    opened: string | undefined,
    { list, wholeOf, create, update, parts }: ListedKind<Listed, Whole, Made, Changed>,
  ) =>
  (edit: Edit<Whole>): Promise<Made | Changed> =>
    opened === undefined
      ? create(edit.edited)
      : sendEdit(opened, edit, readListed(list, opened, wholeOf), (whole) => update(opened, whole), parts);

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
