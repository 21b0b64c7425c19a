import { Download } from "lucide-react";
import { useEffect, useRef } from "react";
import { toast } from "sonner";
import { downloadBlob } from "#core/api/files.ts";
import type { InventoryImportResult } from "#core/api/records/inventory.ts";
import { Button } from "#ui/controls/button.tsx";
import { FileDrop } from "#ui/controls/file-drop.tsx";
import { countOf, firstNames, unreadColumnsText } from "#ui/format.ts";
import { LARGE_FILE_MAX_BYTES } from "#ui/limits.ts";
import {
  Sheet,
  SheetContent,
  SheetDescription,
  SheetFooter,
  SheetHeader,
  SheetTitle,
} from "#ui/overlay/sheet.tsx";
import { Callout, CalloutTitle } from "#ui/status/callout.tsx";
import { Spinner } from "#ui/status/spinner.tsx";
import { RowsInView } from "#ui/table/rows-in-view.tsx";
import { type InventoryImportKind, inventoryCsvTemplate } from "../csv-templates.ts";
import type { InventoryMutations } from "../data/use-inventory.ts";

const INVENTORY_IMPORT_TEXTS = {
  lots: {
    title: "Import buy costs",
    description:
      "One row per purchase: sku, units and unit_cost, plus optional prep, labeling, freight and other costs per unit, purchase_date, supplier and asin. Zanquill checks every row first and imports nothing if any row has a problem.",
  },
  restock: {
    title: "Import restock settings",
    description:
      "Any columns of the restock export: source, link, price, discounts, ROI target, lead, cover and alert days, default extra costs, hidden. An empty cell leaves that setting as it is.",
  },
};

interface InventoryImportDialogProps {
  /** Open while there is one. */
  kind: InventoryImportKind | null;
  onClose: () => void;
  mutations: InventoryMutations;
}

export function InventoryImportDialog({
  kind,
  onClose,
  mutations: { importFile },
}: InventoryImportDialogProps) {
  const { answer, input, pending, reset } = importFile;
  const isUnseen = answer !== undefined && input?.kind !== kind;

  // An import goes on when its dialog is closed, and a refusal mustn't pass for a success.
  useEffect(() => {
    if (!isUnseen) return;
    const [first] = answer.errors;
    const notes = importNotes(answer);
    if (first) toast.error(`Nothing was imported. Line ${first.line}: ${first.error}`);
    else if (notes.length > 0) toast(notes.join(" "), { duration: Number.POSITIVE_INFINITY });
    reset();
  }, [isUnseen, answer, reset]);

  function close() {
    if (!pending) reset();
    onClose();
  }

  if (!kind) return null;
  const { title, description } = INVENTORY_IMPORT_TEXTS[kind];
  const template = inventoryCsvTemplate(kind);
  return (
    <Sheet open onOpenChange={close}>
      <SheetContent size="sm">
        <SheetHeader>
          <SheetTitle>{title}</SheetTitle>
          <SheetDescription>{description}</SheetDescription>
        </SheetHeader>
        <Upload
          running={pending}
          answer={isUnseen ? undefined : answer}
          onFile={(file) => importFile.run({ kind, file })}
        />
        <SheetFooter className="justify-between">
          <Button variant="plain" onClick={() => downloadBlob(template, template.name)}>
            <Download aria-hidden="true" />
            Download a template
          </Button>
          <Button variant="secondary" onClick={close}>
            Done
          </Button>
        </SheetFooter>
      </SheetContent>
    </Sheet>
  );
}

/** A SKU may have several purchases. */
const named = (skus: readonly string[]) => firstNames([...new Set(skus)]);

/** What the number of rows doesn't say. */
function importNotes({
  corrected = 0,
  known = 0,
  repeated = 0,
  dated = [],
  replaced = [],
  undated = 0,
  early = 0,
  future = 0,
  short = [],
  removed = [],
  omitted = [],
  beside = [],
  overtaken = [],
  unknown = [],
  ignored = [],
}: InventoryImportResult): string[] {
  const notes = [
    corrected > 0 && `${countOf(corrected, "row")} corrected a purchase on record.`,
    known > 0 && `${countOf(known, "row")} left out: already on record.`,
    repeated > 0 &&
      "If you bought the same again, add a purchase_date to this list and the earlier one, and import both once more.",
    dated.length > 0 &&
      `Dates added to purchases that were listed without one: ${named(dated)}. If you bought the same twice, add a purchase_date to that list, and import it once more.`,
    replaced.length > 0 &&
      `Without a purchase_date, these count in place of what your shipments or offers told: ${named(replaced)}. If they are other purchases, add it, and import the list once more.`,
    undated > 0 &&
      `${countOf(undated, "row")} dated today, or like a purchase that a shipment told, for lack of a purchase_date: the cost counts from then on, once older purchases have sold out, and cash flow takes it as spent that day.`,
    early > 0 &&
      `${countOf(early, "row")} from before the first sales that are known here. Delete the purchases that had sold out by then, or later sales take their cost.`,
    future > 0 && `${countOf(future, "row")} dated after today, which count only from then. Check the year.`,
    short.length > 0 &&
      `More was sold than these purchases cover: ${named(short)}. List all units that you bought, not only those that one period sold.`,
    removed.length > 0 &&
      `${countOf(removed.length, "row")} left out, as the purchase was deleted or corrected here: ${named(removed)}. Add it by hand if it counts.`,
    omitted.length > 0 &&
      `${countOf(omitted.length, "purchase")} on record that this list no longer names: ${named(omitted)}. Delete what was called off, or it counts as bought.`,
    beside.length > 0 &&
      `${countOf(beside.length, "row")} filed beside a similar purchase of the same week: ${named(beside)}. Where both are one purchase, delete the old one, or both count.`,
    overtaken.length > 0 &&
      `Settings that were changed after this file was exported stay as they are: ${named(overtaken)}. To take the file's values all the same, import it without its column exported_at.`,
    unknown.length > 0 &&
      `You have no listing of these, so check their SKUs: ${named(unknown)}. What you bought of them counts as stock: hide in Inventory what is sold out.`,
    ignored.length > 0 && unreadColumnsText(ignored),
  ];
  return notes.filter((note) => note !== false);
}

interface UploadProps {
  running: boolean;
  answer: InventoryImportResult | undefined;
  onFile: (file: File) => void;
}

function Upload({ running, answer, onFile }: UploadProps) {
  const body = useRef<HTMLDivElement>(null);
  const outcome = useRef<HTMLDivElement>(null);
  const stage = running || answer;
  const shownStage = useRef(stage);

  // The focus goes from the zone to what became of the file, unless it stands on one of the buttons.
  useEffect(() => {
    if (shownStage.current === stage) return;
    shownStage.current = stage;
    if (document.activeElement?.closest("[role=dialog] button")) return;
    (outcome.current ?? body.current?.querySelector("input"))?.focus();
  }, [stage]);

  return (
    <div ref={body} className="grid gap-4 p-5 aura:p-6">
      <FileDrop
        label="Drop a CSV or browse"
        hint="Comma or tab separated, with a header row. Up to 50 MB and 20,000 rows."
        accept=".csv,.tsv,.txt,text/csv,text/tab-separated-values"
        maxBytes={LARGE_FILE_MAX_BYTES}
        disabled={running}
        onFile={onFile}
      />
      {running ? (
        <div
          ref={outcome}
          role="status"
          tabIndex={-1}
          className="flex items-center gap-2 text-ink-2 outline-none"
        >
          <Spinner />
          Checking every row…
        </div>
      ) : answer?.errors.length ? (
        <Callout ref={outcome} key="errors" variant="down" tabIndex={-1} className="gap-2 outline-none">
          <CalloutTitle>Nothing was imported. Fix these rows and try again:</CalloutTitle>
          {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls */}
          <ul tabIndex={0} className="max-h-72 w-full overflow-y-auto text-ink-2">
            <RowsInView as="li" rows={[...answer.errors.entries()]} rowKey={([place]) => String(place)}>
              {([, { line, error }], marks) => (
                <li {...marks} className="py-0.5">
                  <span className="font-medium text-ink">Line {line}:</span> {error}
                </li>
              )}
            </RowsInView>
          </ul>
        </Callout>
      ) : (
        answer && (
          <Callout ref={outcome} role="status" variant="up" tabIndex={-1} className="outline-none">
            Imported {countOf(answer.imported, "row")}.
            {importNotes(answer).map((note) => (
              <p key={note} className="wrap-anywhere text-ink-2">
                {note}
              </p>
            ))}
          </Callout>
        )
      )}
    </div>
  );
}
