/*
 * Lets the user add a Google Sheet in place: a button turns into a small form and comes back once
 * the sheet is created. The form either creates a spreadsheet or links an existing one, and its
 * fields and submission come from `useCreateSheetsTarget`. The notice for a missing connection and
 * the link that opens a sheet are small pieces that can also be used outside the form.
 */
import { ExternalLink, Plus } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { useWatch } from "react-hook-form";
import { useCreateSheetsTarget } from "#features/integrations/sheets-targets-data.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { SegmentedField } from "#ui/form/choice-fields.tsx";
import { TextField } from "#ui/form/text-fields.tsx";

export const ConnectSheetsNotice = () => (
  <p className="text-copy">
    <StatusText tone="warn">Connect Google Sheets first.</StatusText>{" "}
    <Button asChild variant="link">
      <Link href="/integrations">Open Integrations</Link>
    </Button>
  </p>
);

/**
 * The link has just an icon, so `label` is its accessible name and also its tooltip.
 */
export const OpenSheetLink = ({ url, label }: { url: string; label: string }) => (
  <Button asChild variant="ghost" size="icon-sm">
    <a href={url} target="_blank" rel="noopener noreferrer" aria-label={label} title={label}>
      <ExternalLink aria-hidden="true" />
    </a>
  </Button>
);

/** A button for adding a sheet. The form replaces it until the sheet is created. */
export function NewSheetsTarget({ className }: { className?: string }) {
  const [open, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  function close() {
    // `flushSync` puts the button back into the page before the next line runs. With a normal
    // update, the form would still be shown there and `button.current` would be null.
    flushSync(() => setOpen(false));
    // Removing the focused element leaves the focus on `body`. Only then does the button take it,
    // so someone who moved on to another control while the sheet was being created isn't pulled
    // back.
    if (document.activeElement === document.body) button.current?.focus();
  }
  return open ? (
    <NewSheetsTargetForm onCreated={close} />
  ) : (
    <Button ref={button} type="button" size="sm" className={className} onClick={() => setOpen(true)}>
      <Plus aria-hidden="true" />
      Configure new Google Sheet
    </Button>
  );
}

const MODES = [
  { value: "create", label: "Create a new sheet" },
  { value: "existing", label: "Link an existing one" },
] as const;
const SCOPES = [
  { value: "workspace", label: "Whole workspace" },
  { value: "personal", label: "Only me" },
] as const;

/** Not a `<form>`, because the settings form can contain it, and forms can't be nested. */
function NewSheetsTargetForm({ onCreated }: { onCreated: () => void }) {
  const { form, needsConnect, error } = useCreateSheetsTarget(onCreated);
  // `useWatch` renders the form again when the mode changes, which shows or hides the link field
  // and switches the button's text.
  const isExisting = useWatch({ control: form.control, name: "mode" }) === "existing";
  const { fieldElements } = form;
  // The button that opened the form is gone by now, so the focus goes to the Name field instead of
  // being lost.
  useEffect(() => fieldElements.focusFirst(["name"]), [fieldElements]);
  return (
    <fieldset
      aria-label="New Google Sheet"
      className="grid min-w-0 max-w-md grid-cols-1 gap-3"
      onKeyDown={(event) => {
        // Without a `<form>`, Enter has to be handled here. It submits from input elements only;
        // on a button it keeps its normal effect, so pressing Enter on "Create sheet" doesn't
        // submit twice.
        if (event.key !== "Enter" || !(event.target instanceof HTMLInputElement)) return;
        // Stops the browser from also submitting a settings form around this one.
        event.preventDefault();
        void form.submit();
      }}
    >
      <TextField form={form} name="name" label="Name" placeholder="e.g. Q4 buys" />
      <SegmentedField form={form} name="mode" label="New or existing spreadsheet" hideLabel options={MODES} />
      {isExisting && (
        <TextField
          form={form}
          name="spreadsheet"
          label="Spreadsheet link"
          placeholder="https://docs.google.com/spreadsheets/d/…"
          hint="Google lets Zanquill open only sheets it created or that you opened with it. For any other sheet, create a new one here."
        />
      )}
      <TextField form={form} name="sheetName" label="Tab" />
      <SegmentedField form={form} name="scope" label="Who can use this sheet" options={SCOPES} />
      <div>
        <Button
          type="button"
          variant="primary"
          size="sm"
          loading={form.saving}
          disabled={form.saving}
          onClick={() => form.submit()}
        >
          {isExisting ? "Link sheet" : "Create sheet"}
        </Button>
        <div aria-live="polite" className="not-empty:mt-2">
          {needsConnect && <ConnectSheetsNotice />}
          {error && <p className="text-label text-negative">{error}</p>}
        </div>
      </div>
    </fieldset>
  );
}
