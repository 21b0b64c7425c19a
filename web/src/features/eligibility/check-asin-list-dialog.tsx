/*
 * Lets the user paste or upload a list of ASINs and start a bulk check from it. The form keeps one
 * draft, and pasted text and file contents both end up in its text field, which is parsed again on
 * each change. The parsed list feeds the summary, the button label and the request. Submitting
 * hands that request to the dialog, which closes itself and starts the run, so progress has to be
 * shown elsewhere.
 */
import { useId, useMemo, useState } from "react";
import { toast } from "sonner";
import { readTextFile } from "#core/api/read-csv.ts";
import type { BulkCheckRequest } from "#core/api/records/eligibility.ts";
import { formatCount } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Checkbox } from "#ui/controls/checkbox.tsx";
import { FileDrop } from "#ui/controls/file-drop.tsx";
import { Input } from "#ui/controls/input.tsx";
import { Label } from "#ui/controls/label.tsx";
import { Textarea } from "#ui/controls/textarea.tsx";
import { useDraftGuard } from "#ui/form/draft-recovery.ts";
import { FormField } from "#ui/form/form-field.tsx";
import { PlainForm } from "#ui/form/plain-form.tsx";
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
import type { BulkCheckRun } from "./use-bulk-eligibility-run.ts";
import { ANALYSTS_ONLY } from "./vocabulary.ts";

/**
 * Everything the user can enter, kept in one object so that the draft guard can hand it back with
 * a single setDraft call.
 */
interface Draft {
  text: string;
  /**
   * Set only while the text is exactly what was read from the file. It decides the source of the
   * request and serves as a fallback label.
   */
  fileName: string | null;
  recheck: boolean;
  name: string;
}

const EMPTY_DRAFT: Draft = { text: "", fileName: null, recheck: false, name: "" };

/**
 * 2 MiB, or 2,097,152 bytes.
 */
const MAX_FILE_BYTES = 2 * 1024 * 1024;

interface CheckAsinListDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  run: BulkCheckRun;
  /**
   * When false, the form can still be filled in, but the check button is disabled and its title
   * explains why.
   */
  canRun: boolean;
}

export function CheckAsinListDialog({ open, onOpenChange, run, canRun }: CheckAsinListDialogProps) {
  function start(request: BulkCheckRequest) {
    // The dialog closes without waiting for the run, whose promise is deliberately not awaited.
    onOpenChange(false);
    void run.start(request);
  }

  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent size="md" className="grid-rows-[auto_minmax(0,1fr)_auto]">
        <DialogHeader>
          <DialogTitle>Check a list of ASINs</DialogTitle>
          <DialogDescription>
            Paste ASINs (one per line, or separated by commas or spaces) or upload a CSV with an{" "}
            <code>asin</code> column. Each product is checked with your Amazon account, 25 at a time.
          </DialogDescription>
        </DialogHeader>
        <AsinListForm canRun={canRun} isBusy={run.busy} onStart={start} />
      </DialogContent>
    </Dialog>
  );
}

interface AsinListFormProps {
  canRun: boolean;
  isBusy: boolean;
  onStart: (request: BulkCheckRequest) => void;
}

function AsinListForm({ canRun, isBusy, onStart }: AsinListFormProps) {
  const [listId, nameId] = [useId(), useId()];
  const [draft, setDraft] = useState(EMPTY_DRAFT);
  // Merges into the current state rather than the rendered draft, so a name typed while a file is
  // being read isn't lost when loadFile finishes.
  const updateDraft = (changes: Partial<Draft>) => setDraft((current) => ({ ...current, ...changes }));
  // Only the text makes a draft worth guarding. With blank text, a name or a ticked box alone
  // passes undefined.
  useDraftGuard("your list of ASINs", draft.text.trim() ? draft : undefined, setDraft);

  // Depends on the text alone, so typing a name or ticking the box doesn't parse a long list
  // again.
  const list = useMemo(() => parseAsinCheckList(draft.text), [draft.text]);
  const count = list.items.length;

  // Once the user edits the text, it no longer comes from the file. A new key makes the drop zone forget the file name.
  const [fileDropKey, setFileDropKey] = useState(0);
  function updateText(text: string) {
    // Needed only for the first edit after an upload. That edit clears fileName, so later
    // keystrokes leave the key alone and don't remount the drop zone.
    if (draft.fileName) setFileDropKey(fileDropKey + 1);
    updateDraft({ text, fileName: null });
  }

  async function loadFile(file: File) {
    try {
      // The read finishes before the draft is touched, so a failed read leaves the earlier text
      // and file name in place.
      updateDraft({ text: await readTextFile(file), fileName: file.name });
    } catch {
      toast.error(`Couldn't read ${file.name}`);
    }
  }

  // The label falls back from the trimmed name to the file name, then to a text with the count. A
  // name of only spaces with an uploaded stock.csv gives "stock.csv". The items are those the
  // parser accepted, without duplicates and within the limit.
  const startCheck = () =>
    onStart({
      source: draft.fileName ? "csv" : "paste",
      recheck: draft.recheck,
      label: draft.name.trim() || draft.fileName || `Pasted list (${formatCount(count, "ASIN")})`,
      items: list.items,
    });

  return (
    <PlainForm className="contents">
      <div className="-m-2 grid gap-4 overflow-y-auto p-2">
        <FormField label="ASINs" htmlFor={listId} hideLabel>
          <Textarea
            id={listId}
            rows={6}
            autoComplete="off"
            spellCheck={false}
            placeholder={"B0EXAMPLE1\nB0EXAMPLE2"}
            value={draft.text}
            onChange={({ target }) => updateText(target.value)}
            className="field-sizing-fixed font-mono"
          />
        </FormField>
        <FileDrop
          key={fileDropKey}
          accept=".csv,.tsv,.txt,text/csv,text/plain,text/tab-separated-values"
          label="Or drop a CSV here"
          hint="A header row with an asin column (and optionally sku), or one ASIN per line."
          maxBytes={MAX_FILE_BYTES}
          onFile={loadFile}
          className="[&>label]:py-3"
        />
        <AsinListSummary list={list} fileName={draft.fileName} />
        <FormField label="Name (optional)" htmlFor={nameId}>
          <Input
            id={nameId}
            autoComplete="off"
            maxLength={200}
            placeholder="e.g. Supplier list, October"
            value={draft.name}
            onChange={({ target }) => updateDraft({ name: target.value })}
          />
        </FormField>
        <Label className="w-fit gap-2.5 font-normal text-copy text-ink">
          <Checkbox
            checked={draft.recheck}
            onCheckedChange={(checked) => updateDraft({ recheck: checked === true })}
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
          disabled={!canRun || count === 0 || isBusy}
          title={canRun ? undefined : ANALYSTS_ONLY}
          onClick={startCheck}
        >
          Check {count > 0 ? formatCount(count, "product") : "products"}
        </Button>
      </DialogFooter>
    </PlainForm>
  );
}
