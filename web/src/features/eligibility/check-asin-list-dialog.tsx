import { useId, useMemo, useState } from "react";
import { toast } from "sonner";
import { Button } from "#ui/button.tsx";
import { Checkbox } from "#ui/checkbox.tsx";
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "#ui/dialog.tsx";
import { FileDrop } from "#ui/file-drop.tsx";
import { FormField } from "#ui/form-field.tsx";
import { countOf } from "#ui/format.ts";
import { Input } from "#ui/input.tsx";
import { Label } from "#ui/label.tsx";
import { Textarea } from "#ui/textarea.tsx";
import { useDebouncedValue } from "#ui/use-debounced-value.ts";
import { parseAsinCheckList } from "./checks/asin-list.ts";
import { AsinListSummary } from "./checks/asin-list-summary.tsx";
import type { BulkCheckRun } from "./use-bulk-eligibility-run.ts";
import { ANALYSTS_ONLY } from "./vocabulary.ts";

interface Draft {
  text: string;
  fileName: string | null;
  recheck: boolean;
  name: string;
}

const EMPTY: Draft = { text: "", fileName: null, recheck: false, name: "" };

const MAX_FILE_BYTES = 2 * 1024 * 1024;
/** A longer text is read when typing pauses, not at every key. */
const LONG_TEXT = 50_000;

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
    const { items } = parseAsinCheckList(draft.text);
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
      <DialogContent size="md">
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

  // The field keeps its own text: React would copy all of it into the document at every key.
  const [loaded, setLoaded] = useState({ count: 0, text: initial.text });
  const settled = useDebouncedValue(draft.text, 300);
  const isTypingInLong = draft.text.length > LONG_TEXT && !draft.fileName && settled.length > LONG_TEXT;
  const read = isTypingInLong ? settled : draft.text;
  const list = useMemo(() => parseAsinCheckList(read), [read]);
  const count = list.items.length;

  async function load(file: File) {
    try {
      const text = await file.text();
      setLoaded(({ count }) => ({ count: count + 1, text }));
      change({ text, fileName: file.name });
    } catch {
      toast.error(`Couldn't read ${file.name}`);
    }
  }

  return (
    <>
      <FormField label="ASINs" htmlFor={`${id}-list`} hideLabel>
        <Textarea
          key={loaded.count}
          id={`${id}-list`}
          rows={6}
          spellCheck={false}
          placeholder={"B0EXAMPLE1\nB0EXAMPLE2"}
          defaultValue={loaded.text}
          onChange={({ target }) => change({ text: target.value, fileName: null })}
          className="field-sizing-fixed font-mono"
        />
      </FormField>
      <FileDrop
        accept=".csv,.tsv,.txt,text/csv,text/plain,text/tab-separated-values"
        label="Or drop a CSV here"
        hint="A header row with an asin column (and optionally sku), or one ASIN per line."
        maxBytes={MAX_FILE_BYTES}
        onFile={load}
        className="[&>label]:py-3"
      />
      <AsinListSummary list={list} fileName={draft.fileName} />
      <FormField label="Name (optional)" htmlFor={`${id}-name`}>
        <Input
          id={`${id}-name`}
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
      <DialogFooter>
        <DialogClose asChild>
          <Button>Cancel</Button>
        </DialogClose>
        <Button
          variant="primary"
          disabled={!canRun || count === 0 || busy}
          title={canRun ? undefined : ANALYSTS_ONLY}
          onClick={() => onStart(draft)}
        >
          Check {count > 0 ? countOf(count, "product") : "products"}
        </Button>
      </DialogFooter>
    </>
  );
}
