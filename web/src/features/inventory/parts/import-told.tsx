/*
 * Reports the outcome of an import in a toast, so that it can be read outside the import dialog.
 * An error takes precedence: the toast then shows that refusal and leaves the notes out. Without
 * errors the notes are shown if there are any, and an import with neither produces no toast.
 */
import { toast } from "sonner";
import type { InventoryImportResult } from "#core/api/records/inventory.ts";
import { RowsInView } from "#ui/table/rows-in-view.tsx";
import { type Entry, importNotes, type Note } from "./import-notes.ts";

/**
 * Rows are pairs of position and entry. The position is the key because the same SKU can occur in
 * several entries.
 */
export const Entries = ({ entries }: { entries: readonly Entry[] }) => (
  // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls
  <ul tabIndex={0} className="max-h-61 w-full overflow-y-auto text-ink-2">
    <RowsInView as="li" rows={[...entries.entries()]} rowKey={([place]) => String(place)}>
      {([, [name, text]], marks) => (
        <li {...marks} className="py-0.5">
          <span className="font-medium text-ink">{name}:</span> {text}
        </li>
      )}
    </RowsInView>
  </ul>
);

/**
 * The text doubles as the key, so two notes in one list must not have the same text.
 */
export const Notes = ({ notes }: { notes: readonly Note[] }) =>
  notes.map(({ text, entries }) => (
    <div key={text} className="wrap-anywhere w-full text-ink-2">
      <p>{text}</p>
      {entries && <Entries entries={entries} />}
    </div>
  ));

/** To whoever has closed the dialog or left the page: a refusal mustn't pass for a success. */
export function tellImport(answer: InventoryImportResult, money: (amount: unknown) => string | null): void {
  // Only the first error is reported, even if several lines were refused.
  const [first] = answer.errors;
  const notes = importNotes(answer, money);
  // The notes can ask the user to act, so their toast has an infinite duration and doesn't time
  // out.
  if (first) toast.error(`Nothing was imported. Line ${first.line}: ${first.error}`);
  else if (notes.length > 0)
    toast(
      <div className="grid max-h-[50dvh] gap-2 overflow-y-auto">
        <Notes notes={notes} />
      </div>,
      { duration: Number.POSITIVE_INFINITY },
    );
}
