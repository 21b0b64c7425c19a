import { useEffect, useId, useMemo, useState } from "react";
import { toast } from "sonner";
import { fileText } from "#core/api/read-csv.ts";
import { Button } from "#ui/controls/button.tsx";
import { Checkbox } from "#ui/controls/checkbox.tsx";
import { FileDrop } from "#ui/controls/file-drop.tsx";
import { Input } from "#ui/controls/input.tsx";
import { Label } from "#ui/controls/label.tsx";
import { useTypedWork } from "#ui/form/cut-off-work.ts";
import { FormField } from "#ui/form/form-field.tsx";
import { PlainForm } from "#ui/form/plain-form.tsx";
import { countOf } from "#ui/format.ts";
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "#ui/overlay/dialog.tsx";
import { parseAsinCheckList } from "./checks/asin-list.ts";
import { AsinListSummary } from "./checks/asin-list-summary.tsx";
import { ListField, type ListText, listTextOf } from "./checks/list-field.tsx";
import type { BulkCheckRun } from "./use-bulk-eligibility-run.ts";
import { ANALYSTS_ONLY } from "./vocabulary.ts";

interface Draft {
  text: ListText;
  fileName: string | null;
  recheck: boolean;
  name: string;
}

const EMPTY: Draft = { text: listTextOf(""), fileName: null, recheck: false, name: "" };

const MAX_FILE_BYTES = 2 * 1024 * 1024;

const listOf = ({ shown, rest }: ListText) => parseAsinCheckList(shown + rest);

interface CheckAsinListDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  run: BulkCheckRun;
  canRun: boolean;
}

export function CheckAsinListDialog({ open, onOpenChange, run, canRun }: CheckAsinListDialogProps) {
  /** A list that was started, until it is saved. */
  const [unsaved, setUnsaved] = useState<Draft>();

  function start(draft: Draft) {
    const { items } = listOf(draft.text);
    if (items.length === 0) return;
    setUnsaved(draft);
    onOpenChange(false);
    void run.start(
      {
        source: draft.fileName ? "csv" : "paste",
        recheck: draft.recheck,
        label: draft.name.trim() || draft.fileName || `Pasted list (${countOf(items.length, "ASIN")})`,
        items,
      },
      () => setUnsaved(undefined),
    );
  }

  return (
    <Dialog
      open={open}
      onOpenChange={(next) => {
        setUnsaved(undefined);
        onOpenChange(next);
      }}
    >
      <DialogContent size="md" className="grid-rows-[auto_minmax(0,1fr)_auto]">
        <DialogHeader>
          <DialogTitle>Check a list of ASINs</DialogTitle>
          <DialogDescription>
            Paste ASINs (one per line, or separated by commas or spaces) or upload a CSV with an{" "}
            <code>asin</code> column. Each product is checked with your Amazon account, 25 at a time.
          </DialogDescription>
        </DialogHeader>
        <ListForm initial={unsaved ?? EMPTY} canRun={canRun} busy={run.busy} onStart={start} />
      </DialogContent>
    </Dialog>
  );
}

interface ListFormProps {
  initial: Draft;
  canRun: boolean;
  busy: boolean;
  onStart: (draft: Draft) => void;
}

function ListForm({ initial, canRun, busy, onStart }: ListFormProps) {
  const id = useId();
  const [draft, setDraft] = useState(initial);
  const change = (changes: Partial<Draft>) => setDraft((now) => ({ ...now, ...changes }));
  useTypedWork("your list of ASINs", draft.text.shown.trim() ? draft : undefined, setDraft);

  // While the beginning of a long text is typed in, it is read at the pauses and not at every key.
  const [read, setRead] = useState(draft.text);
  if (read !== draft.text && (!draft.text.rest || draft.text.rest !== read.rest)) setRead(draft.text);
  useEffect(() => {
    const timer = setTimeout(() => setRead(draft.text), 500);
    return () => clearTimeout(timer);
  }, [draft.text]);
  const list = useMemo(() => listOf(read), [read]);
  const count = list.items.length;

  // Typing makes it a pasted list, so the drop zone mustn't go on naming the file.
  const [filesForgotten, setFilesForgotten] = useState(0);
  function type(text: ListText) {
    if (draft.fileName) setFilesForgotten(filesForgotten + 1);
    change({ text, fileName: null });
  }

  async function load(file: File) {
    try {
      change({ text: listTextOf(await fileText(file)), fileName: file.name });
    } catch {
      toast.error(`Couldn't read ${file.name}`);
    }
  }

  return (
    <PlainForm className="contents">
      <div className="-m-2 grid gap-4 overflow-y-auto p-2">
        <ListField text={draft.text} onChange={type} />
        <FileDrop
          key={filesForgotten}
          accept=".csv,.tsv,.txt,text/csv,text/plain,text/tab-separated-values"
          label="Or drop a CSV here"
          hint="A header row with an asin column (and optionally sku), or one ASIN per line."
          maxBytes={MAX_FILE_BYTES}
          onFile={load}
          className="[&>label]:py-3"
        />
        <AsinListSummary list={list} fileName={draft.fileName} />
        <FormField label="Name (optional)" htmlFor={id}>
          <Input
            id={id}
            autoComplete="off"
            maxLength={200}
            placeholder="e.g. Supplier list, October"
            value={draft.name}
            onChange={({ target }) => change({ name: target.value })}
          />
        </FormField>
        <Label className="w-fit gap-2.5 font-normal text-copy text-ink">
          <Checkbox
            checked={draft.recheck}
            onCheckedChange={(checked) => change({ recheck: checked === true })}
          />
          Ask Amazon again even if checked recently
        </Label>
      </div>
      <DialogFooter>
        <DialogClose asChild>
          <Button>Cancel</Button>
        </DialogClose>
        <Button
          type="submit"
          variant="primary"
          disabled={!canRun || count === 0 || busy}
          title={canRun ? undefined : ANALYSTS_ONLY}
          onClick={() => onStart(draft)}
        >
          Check {count > 0 ? countOf(count, "product") : "products"}
        </Button>
      </DialogFooter>
    </PlainForm>
  );
}
