/*
 * Uploads a CSV of buy costs or restock settings and reports the outcome in a side sheet. A chosen
 * file goes from the drop zone to importCsv, whose result returns to the panel as either a list of
 * row errors or a summary with notes. The dialog component stays mounted while closed and renders
 * nothing, so it must clear its own result and must know whether it is still open when an upload
 * finishes. Focus follows the progress, so keyboard and screen reader users reach the newest
 * message.
 */
import { Download } from "lucide-react";
import { type RefObject, useEffect, useRef, useState } from "react";
import { toast } from "sonner";
import { downloadBlob } from "#core/api/files.ts";
import { LARGE_FILE_MAX_BYTES } from "#core/api/limits.ts";
import type { InventoryImportResult } from "#core/api/records/inventory.ts";
import { formatCount } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { FileDrop } from "#ui/controls/file-drop.tsx";
import { useMoneyFormatter } from "#ui/money/money-currency.tsx";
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
import { type Entry, getImportNotes } from "./import-notes.ts";

/**
 * Keyed by import kind, so the kind that opens the dialog also picks its texts.
 */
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
  /** The dialog is open while this is set. */
  kind: InventoryImportKind | null;
  onClose: () => void;
  mutations: InventoryMutations;
}

export function InventoryImportDialog({
  kind,
  onClose,
  mutations: { importFile },
}: InventoryImportDialogProps) {
  // Undefined before the first upload, during an upload and after a failed request. A result with
  // row errors is still a result and is stored here.
  const [importResult, setImportResult] = useState<InventoryImportResult>();
  // importCsv keeps the kind from the render in which it started, even if the dialog has since
  // closed. This ref holds the current kind, so the two can be compared after the wait.
  const openKind = useRef<InventoryImportKind>(null);
  useEffect(() => {
    openKind.current = kind;
    // Also covers unmounting: without this reset, an upload that ends later would take the dialog
    // for open and its row errors wouldn't reach a toast.
    return () => {
      openKind.current = null;
    };
  }, [kind]);

  // Runs one upload and decides where its outcome is shown. The drop zone exists only while kind
  // is set, which is why the code can assert that it isn't null.
  async function importCsv(file: File) {
    setImportResult(undefined);
    // Ignore the error, because a toast has already shown it.
    const result = await importFile.runAsync({ kind: kind!, file }).catch(() => undefined);
    const isStillOpen = openKind.current === kind;
    const [firstError] = result?.errors ?? [];
    if (isStillOpen) setImportResult(result);
    else if (firstError) toast.error(`Nothing was imported. Line ${firstError.line}: ${firstError.error}`);
  }

  // The result has to be cleared here, because the state outlives the closed sheet and would
  // appear again at the next opening.
  function close() {
    setImportResult(undefined);
    onClose();
  }

  // Must stay below the hooks, which have to run on closed renders too.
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
        <UploadPanel isRunning={importFile.pending} importResult={importResult} onFile={importCsv} />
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

interface UploadPanelProps {
  isRunning: boolean;
  importResult: InventoryImportResult | undefined;
  onFile: (file: File) => void;
}

function UploadPanel({ isRunning, importResult, onFile }: UploadPanelProps) {
  // Combines the two props into one value that changes when an upload starts and again when it
  // ends, which is what the focus hook watches.
  const { panelRef, messageRef } = useMessageFocus(isRunning ? "running" : importResult);
  return (
    <div ref={panelRef} className="grid gap-4 p-5 aura:p-6">
      <FileDrop
        label="Drop a CSV or browse"
        hint="Comma or tab separated, with a header row. Up to 50 MB and 20,000 rows."
        accept=".csv,.tsv,.txt,text/csv,text/tab-separated-values"
        maxBytes={LARGE_FILE_MAX_BYTES}
        disabled={isRunning}
        onFile={onFile}
      />
      {isRunning && (
        <div
          ref={messageRef}
          role="status"
          tabIndex={-1}
          className="flex items-center gap-2 text-ink-2 outline-none"
        >
          <Spinner />
          Checking every row…
        </div>
      )}
      {!isRunning && importResult && <ImportResult result={importResult} messageRef={messageRef} />}
    </div>
  );
}

/** Moves the focus from the drop zone to the latest message, unless a button has the focus. */
function useMessageFocus(progress: "running" | InventoryImportResult | undefined) {
  const panelRef = useRef<HTMLDivElement>(null);
  const messageRef = useRef<HTMLDivElement>(null);
  // Starts with the current progress, so that the first effect finds no change and opening the
  // dialog doesn't move the focus.
  const previousProgress = useRef(progress);
  useEffect(() => {
    if (previousProgress.current === progress) return;
    previousProgress.current = progress;
    // A user who has already moved to a button, such as "Done", keeps the focus there.
    if (document.activeElement?.closest("[role=dialog] button")) return;
    // The running message, the error callout and the success line share messageRef, and only one
    // of them is rendered at a time. After a failed request there is no message, so the focus goes
    // back to the input in the panel.
    (messageRef.current ?? panelRef.current?.querySelector("input"))?.focus();
  }, [progress]);
  return { panelRef, messageRef };
}

interface ImportResultProps {
  result: InventoryImportResult;
  messageRef: RefObject<HTMLDivElement | null>;
}

function ImportResult({ result, messageRef }: ImportResultProps) {
  const formatMoney = useMoneyFormatter();
  // Any row error means that the whole file was rejected, so the errors replace the success
  // message and its notes.
  if (result.errors.length > 0)
    return (
      <Callout ref={messageRef} key="errors" variant="down" tabIndex={-1} className="gap-2 outline-none">
        <CalloutTitle>Nothing was imported. Fix these rows and try again:</CalloutTitle>
        <EntryList entries={result.errors.map(({ line, error }) => [`Line ${line}`, error])} />
      </Callout>
    );
  return (
    <Callout role="status" variant="up" className="gap-2">
      {/* Only the first line gets the focus. Focusing all of a long message would scroll its start out of view. */}
      <div ref={messageRef} tabIndex={-1} className="outline-none">
        Imported {formatCount(result.imported, "row")}.
      </div>
      {getImportNotes(result, formatMoney).map(({ text, entries }) => (
        <div key={text} className="wrap-anywhere w-full text-ink-2">
          <p>{text}</p>
          {entries && <EntryList entries={entries} />}
        </div>
      ))}
    </Callout>
  );
}

/**
 * Entries are keyed by their index, because two errors can have the same line and text. The list
 * itself can take the focus, so that it can be scrolled with the keyboard.
 */
const EntryList = ({ entries }: { entries: readonly Entry[] }) => (
  // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls
  <ul tabIndex={0} className="max-h-61 w-full overflow-y-auto text-ink-2">
    <RowsInView
      as="li"
      rows={entries.map(([name, text], index) => ({ index, name, text }))}
      rowKey={({ index }) => String(index)}
    >
      {({ name, text }, rowProps) => (
        <li {...rowProps} className="py-0.5">
          <span className="font-medium text-ink">{name}:</span> {text}
        </li>
      )}
    </RowsInView>
  </ul>
);
