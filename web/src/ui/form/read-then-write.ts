import { requireSameSession } from "#core/api/api-error.ts";
import { readThenWrite } from "#core/api/save-queue.ts";
import { createSessionCheck } from "#core/session/session-store.ts";
import { keepEdits, type MergeOptions } from "./values.ts";

/**
 * Creates a `send` for a record that the service only accepts as a whole. It reads the record first, to keep changes by
 * colleagues. `recordId` is the record's id, or its path if it has no id.
 */
export const createPartialUpdate =
  <FullRecord, Data>(
    recordId: string,
    read: () => Promise<FullRecord>,
    write: (fullRecord: FullRecord) => Promise<Data>,
  ) =>
  (change: Partial<FullRecord> | ((stored: FullRecord) => FullRecord)): Promise<Data> => {
    const isSameSession = createSessionCheck();
    return readThenWrite(recordId, read, (stored) => {
      requireSameSession(isSameSession);
      return write(typeof change === "function" ? change(stored) : { ...stored, ...change });
    });
  };

/** A record with the user's edits, and the same record without them. */
export interface Edit<FullRecord> {
  edited: FullRecord;
  original: FullRecord;
}

/**
 * Sends an edited record, and overwrites only the fields that were edited. In lists of strings, and in lists of records
 * with `getId`, it overwrites only the edited entries. Pass actual lists in `edited`, even if the form shows them as
 * text.
 */
export function sendEdit<FullRecord, Data>(
  recordId: string,
  { edited, original }: Edit<FullRecord>,
  read: () => Promise<NoInfer<FullRecord> | undefined>,
  write: (fullRecord: FullRecord) => Promise<Data>,
  mergeOptions?: MergeOptions,
): Promise<Data> {
  const options: MergeOptions = {
    ...mergeOptions,
    getId: (entry: never) => (typeof entry === "string" ? entry : mergeOptions?.getId?.(entry)),
  };
  // If the record has been deleted, write it anyway, so that the service responds with the right error.
  const readOrUseEdited = async () => (await read()) ?? edited;
  const sendUpdate = createPartialUpdate(recordId, readOrUseEdited, write);
  return sendUpdate((stored) => keepEdits(edited, original, stored, options));
}

interface ListRecordOptions<Listed, FullRecord, Created, Updated> {
  fetchAll: () => Promise<readonly Listed[]>;
  /** Converts a record to the shape that the editor uses. */
  toFullRecord: (record: Listed) => FullRecord;
  create: (fullRecord: FullRecord) => Promise<Created>;
  update: (id: string, fullRecord: FullRecord) => Promise<Updated>;
  mergeOptions?: MergeOptions;
}

/** Creates a `send` for an editor that changes the `openedId` record of a list, or adds a new record. */
export const createRecordSaver =
  <Listed extends { id: string }, FullRecord, Created, Updated>(
    openedId: string | undefined,
    {
      fetchAll,
      toFullRecord,
      create,
      update,
      mergeOptions,
    }: ListRecordOptions<Listed, FullRecord, Created, Updated>,
  ) =>
  (edit: Edit<FullRecord>): Promise<Created | Updated> => {
    if (openedId === undefined) return create(edit.edited);
    const read = createRecordReader(fetchAll, openedId, toFullRecord);
    const write = (fullRecord: FullRecord) => update(openedId, fullRecord);
    return sendEdit(openedId, edit, read, write, mergeOptions);
  };

/** Creates a `read` for one record of a list. `toFullRecord` converts it to the shape in which it is saved. */
export const createRecordReader =
  <Listed extends { id: string }, FullRecord>(
    fetchAll: () => Promise<readonly Listed[]>,
    id: string,
    toFullRecord: (record: Listed) => FullRecord,
  ) =>
  async () => {
    const record = (await fetchAll()).find((listed) => listed.id === id);
    return record && toFullRecord(record);
  };
