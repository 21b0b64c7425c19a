/*
 * Lets the user correct a checked list before importing it. The step sorts the rows into ready,
 * problem and tracked counts, shows the table for editing, and ends with options that apply to the
 * whole import. It changes nothing itself: edits, checks and options all go through the
 * sellerImport object, whose new state comes back as props.
 */
import { RefreshCw } from "lucide-react";
import { formatCount, formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Checkbox } from "#ui/controls/checkbox.tsx";
import { Disclosure } from "#ui/controls/disclosure.tsx";
import { Input } from "#ui/controls/input.tsx";
import { Label } from "#ui/controls/label.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { useLayout } from "#ui/layout/store.ts";
import { Callout } from "#ui/status/callout.tsx";
import { StorefrontPrefsForm } from "../prefs/storefront-prefs-form.tsx";
import { MAX_IMPORT_ENTRIES } from "../seller-lists.ts";
import { type ImportReview, needsAttention } from "./review-rows.ts";
import { ReviewTable } from "./review-table.tsx";
import type { SellerImport } from "./use-seller-import.ts";

/**
 * Shared by the checkbox and the callout that quotes it, so that the hint always names the option
 * by its visible text.
 */
const UPDATE_LABEL = "Add tags, notes and preferences to sellers already tracked";

export function ReviewStep({
  sellerImport,
  review: { rows, room: remainingCapacity, truncated },
}: {
  sellerImport: SellerImport;
  review: ImportReview;
}) {
  // The layout only decides where the buttons stand: above the table in "aura", below it
  // otherwise.
  const isAura = useLayout().layout === "aura";
  // A tracked row never counts as a problem, so the two counts don't overlap and the rest is
  // ready. Four rows with two problems and one tracked seller leave 4 - 2 - 1 = 1 ready.
  const problemCount = rows.filter(needsAttention).length;
  const trackedCount = rows.filter(({ status }) => status === "already_tracked").length;
  // Checking is possible even without problem rows, since a ready row may have been edited too. A
  // running check blocks a second check and the dropping of rows, but "Back" stays available.
  const buttons = (
    <div className="flex flex-wrap gap-2">
      <Button
        size="sm"
        loading={sellerImport.isChecking}
        disabled={sellerImport.isChecking || rows.length === 0}
        onClick={sellerImport.checkCorrections}
      >
        <RefreshCw aria-hidden="true" />
        Check corrections
      </Button>
      <Button
        size="sm"
        disabled={sellerImport.isChecking || problemCount === 0}
        onClick={sellerImport.dropProblemRows}
      >
        Drop rows that need attention
      </Button>
      <Button size="sm" variant="ghost" onClick={sellerImport.goBack}>
        Back
      </Button>
    </div>
  );

  // Only the table sits in the locked fieldset, so the options below it can still be changed
  // during a check. The "contents" class keeps the fieldset from adding a box to the layout.
  return (
    <>
      <div className="flex flex-wrap items-center justify-between gap-2">
        <p role="status" className="font-medium">
          {rows.length - problemCount - trackedCount} ready · {problemCount} need attention · {trackedCount}{" "}
          already tracked · room for {formatInteger(remainingCapacity)} more sellers
          {truncated && (
            <span className="text-warning"> · Zanquill read only the first {MAX_IMPORT_ENTRIES} entries</span>
          )}
        </p>
        {isAura && buttons}
      </div>
      {trackedCount > 0 && (
        <Callout variant="caution" className="block text-ink-2">
          <strong className="font-semibold text-ink">
            {formatCount(trackedCount, "seller")} {trackedCount === 1 ? "is" : "are"} already tracked
          </strong>{" "}
          {sellerImport.inputs.updatesExisting
            ? "and will be updated with your tags, notes and preferences, not added again."
            : `and won't be added again. Tick “${UPDATE_LABEL}” below to update them instead.`}
        </Callout>
      )}
      {/* Locked during a check, because the response replaces the whole list. */}
      <fieldset disabled={sellerImport.isChecking} className="contents">
        <ReviewTable rows={rows} editRow={sellerImport.editRow} dropRow={sellerImport.dropRow} />
      </fieldset>
      {!isAura && buttons}
      <ImportOptions {...sellerImport} />
    </>
  );
}

/**
 * Edits the values shared by all rows, next to the tags and notes of single rows in the table. The
 * tags stay plain text here, exactly as typed. The number of changed preferences is part of the
 * summary, so it is visible while the section is collapsed. The error is passed down to the form,
 * which shows it at the field concerned. The checkbox can also report an indeterminate state, and
 * comparing with true turns that into false.
 */
const ImportOptions = ({ inputs, changeInputs, prefs, error }: SellerImport) => (
  <section aria-labelledby="bulk-options" className="grid gap-3.5 border-rule border-t pt-4">
    <div>
      <h3 id="bulk-options" className="font-semibold text-section">
        Options for every imported seller
      </h3>
      <p className="text-ink-3 text-label">
        Each seller is tracked by its storefront. To be alerted when a seller starts, stops or reprices an
        offer on products you choose, create a seller activity alert on the Alerts page.
      </p>
    </div>
    <FormField label="Tags for all" htmlFor="bulk-tags" className="max-w-sm">
      <Input
        id="bulk-tags"
        autoComplete="off"
        placeholder="e.g. Q4, tools"
        value={inputs.tags}
        onChange={(event) => changeInputs({ tags: event.target.value })}
      />
    </FormField>
    <Label className="w-fit gap-2.5 font-normal text-copy">
      <Checkbox
        aria-label="Update sellers already tracked"
        checked={inputs.updatesExisting}
        onCheckedChange={(state) => changeInputs({ updatesExisting: state === true })}
      />
      {UPDATE_LABEL}
    </Label>
    <Disclosure
      summary={`Alert preferences${prefs.changedKeys.size > 0 ? ` (${prefs.changedKeys.size} changed)` : ""}`}
    >
      <StorefrontPrefsForm
        idPrefix="import-prefs"
        value={prefs.value}
        changedKeys={prefs.changedKeys}
        error={error}
        onChange={prefs.onChange}
      />
    </Disclosure>
  </section>
);
