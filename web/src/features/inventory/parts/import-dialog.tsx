import { Download } from "lucide-react";
import { useEffect, useRef } from "react";
import { downloadBlob } from "#core/api/files.ts";
import type { InventoryImportResult } from "#core/api/records/inventory.ts";
import { createSeatStore } from "#core/session/seat-store.ts";
import { Button } from "#ui/controls/button.tsx";
import { FileDrop } from "#ui/controls/file-drop.tsx";
import { countOf } from "#ui/format.ts";
import { LARGE_FILE_MAX_BYTES } from "#ui/limits.ts";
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
import { type InventoryImportKind, inventoryCsvTemplate } from "../csv-templates.ts";
import type { InventoryMutations } from "../data/use-inventory.ts";
import { importNotes } from "./import-notes.ts";
import { Entries, Notes, tellImport } from "./import-told.tsx";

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

/** What they name is deleted or added on the pages behind: until the next file it can be read again. */
const lastAnswers = createSeatStore<Partial<Record<InventoryImportKind, InventoryImportResult>>>({});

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
  const money = useMoneyFormatter();
  const seen = lastAnswers.use();
  const isOther = input?.kind !== kind;
  const isUnseen = answer !== undefined && isOther && answer !== seen[input!.kind];

  // An import goes on when its dialog is closed, and a refusal mustn't pass for a success.
  useEffect(() => {
    if (!isUnseen) return;
    tellImport(answer, money);
    reset();
  }, [isUnseen, answer, reset, money]);

  function close() {
    if (kind && answer && !isOther) {
      const isToRead = answer.errors.length > 0 || importNotes(answer, money).length > 0;
      lastAnswers.set({ ...seen, [kind]: isToRead ? answer : undefined });
    }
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
          answer={isOther ? seen[kind] : answer}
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
  const money = useMoneyFormatter();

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
          <Entries entries={answer.errors.map(({ line, error }) => [`Line ${line}`, error])} />
        </Callout>
      ) : (
        answer && (
          <Callout role="status" variant="up" className="gap-2">
            {/* With the focus on all of it, the start of a long one is out of sight. */}
            <div ref={outcome} tabIndex={-1} className="outline-none">
              Imported {countOf(answer.imported, "row")}.
            </div>
            <Notes notes={importNotes(answer, money)} />
          </Callout>
        )
      )}
    </div>
  );
}
