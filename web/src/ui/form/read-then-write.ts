import { ApiError } from "#core/api/api-error.ts";
import { aboutEntries, inSteps } from "#core/api/write-line.ts";
import { type EditedParts, isSame, keepEdits } from "./values.ts";

/** A `send` for a record that the service only takes whole. It is read right before, so a colleague's change stays. */
export const sendWhole =
  <Whole, Answer>(read: () => Promise<Whole>, write: (whole: Whole) => Promise<Answer>) =>
  (change: Partial<Whole> | ((stored: Whole) => Whole)): Promise<Answer> =>
    inSteps(async (next) => {
      const stored = await read();
      return next(() => write(typeof change === "function" ? change(stored) : { ...stored, ...change }));
    });

/** A record as somebody left it in an editor, and as they found it. */
export interface Edit<Whole> {
  edited: Whole;
  before: Whole;
}

/** Texts, too, are told apart in their lists. */
const byEntry = (parts?: EditedParts): EditedParts => ({
  ...parts,
  idOf: (entry: never) => (typeof entry === "string" ? entry : parts?.idOf?.(entry)),
});

/**
 * Sends an edited record: only the edited fields overwrite, and of a list of texts, such as tags, or of records with an
 * `idOf`, only the edited entries. So `edited` holds lists, where the form holds them as one text. Where both people
 * have changed another list or what is `neverJoined`, nothing is sent: `OvertakenEdit` brings what the editor has to
 * show. Of a record that is gone, the write's answer tells.
 */
export const sendEdit = <Whole, Answer>(
  edit: Edit<Whole>,
  read: () => Promise<NoInfer<Whole> | undefined>,
  write: (whole: Whole) => Promise<Answer>,
  parts?: EditedParts,
) =>
  sendWhole(
    async () => (await read()) ?? edit.edited,
    write,
  )((stored) => {
    let isOvertaken = false;
    const merged = keepEdits(edit.edited, edit.before, stored, {
      ...byEntry(parts),
      join(own, old, theirs) {
        isOvertaken = true;
        const known = [...old, ...theirs];
        return [...theirs, ...own.filter((entry) => !known.some((other) => isSame(entry, other)))];
      },
    });
    const apart = parts?.neverJoined as keyof Whole | undefined;
    if (
      apart &&
      [edit.before, edit.edited].every((other) => !isSame(stored[apart], other[apart])) &&
      !isSame(edit.edited[apart], edit.before[apart])
    )
      throw new OvertakenEdit(
        `Somebody else changed the ${String(apart)} too, so nothing was saved. It shows theirs now: make your change to them, then save again.`,
        stored,
        { ...merged, [apart]: stored[apart] },
      );
    if (!isOvertaken) return merged;
    throw new OvertakenEdit(
      "Somebody else changed the same list meanwhile, so nothing was saved. It shows their entries now, and after them yours: check it, then save again.",
      stored,
      merged,
    );
  });

/** Nothing was sent: the edit makes no sense for what a colleague has made of the record, so the editor shows that. */
export class OvertakenEdit<Whole> extends ApiError {
  readonly stored: Whole;
  /** What is stored, with the edits that make sense for it. */
  readonly merged: Whole;
  constructor(message: string, stored: Whole, merged = stored) {
    super("conflict", 409, message);
    this.stored = stored;
    this.merged = merged;
  }
}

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
      : sendEdit(edit, readListed(list, opened, wholeOf), (whole) => update(opened, whole), parts);

/** A `read` for one record of a list, in the shape in which it is sent. */
export const readListed =
  <Listed extends { id: string }, Whole>(
    list: () => Promise<readonly Listed[]>,
    id: string,
    wholeOf: (record: Listed) => Whole,
  ) =>
  async () => {
    const record = (await aboutEntries([id], list)).find((listed) => listed.id === id);
    return record && wholeOf(record);
  };
