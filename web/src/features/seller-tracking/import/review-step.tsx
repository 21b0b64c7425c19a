import { RefreshCw } from "lucide-react";
import { countOf, formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Checkbox } from "#ui/controls/checkbox.tsx";
import { Disclosure } from "#ui/controls/disclosure.tsx";
import { Input } from "#ui/controls/input.tsx";
import { Label } from "#ui/controls/label.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { useLayout } from "#ui/layout/store.ts";
import { Callout } from "#ui/status/callout.tsx";
import { StorefrontPrefsForm } from "../prefs/storefront-prefs-form.tsx";
import { MOST_IMPORT_ENTRIES } from "../seller-lists.ts";
import { needsAttention, type Review } from "./review-rows.ts";
import { ReviewTable } from "./review-table.tsx";
import type { SellerImport } from "./use-seller-import.ts";

const UPDATE_BOX = "Add tags, notes and preferences to sellers already tracked";

export function ReviewStep({
  work,
  review: { rows, room, truncated },
}: {
  work: SellerImport;
  review: Review;
}) {
  const isAura = useLayout().layout === "aura";
  const unfit = rows.filter(needsAttention).length;
  const tracked = rows.filter(({ status }) => status === "already_tracked").length;
  const buttons = (
    <div className="flex flex-wrap gap-2">
      <Button
        size="sm"
        loading={work.isChecking}
        disabled={work.isChecking || rows.length === 0}
        onClick={work.checkCorrections}
      >
        <RefreshCw aria-hidden="true" />
        Check corrections
      </Button>
      <Button size="sm" disabled={work.isChecking || unfit === 0} onClick={work.dropUnfit}>
        Drop rows that need attention
      </Button>
      <Button size="sm" variant="ghost" onClick={work.back}>
        Back
      </Button>
    </div>
  );

  return (
    <>
      <div className="flex flex-wrap items-center justify-between gap-2">
        <p role="status" className="font-medium">
          {rows.length - unfit - tracked} ready · {unfit} need attention · {tracked} already tracked · room
          for {formatInteger(room)} more sellers
          {truncated && (
            <span className="text-warning">
              {" "}
              · Zanquill read only the first {MOST_IMPORT_ENTRIES} entries
            </span>
          )}
        </p>
        {isAura && buttons}
      </div>
      {tracked > 0 && (
        <Callout variant="caution" className="block text-ink-2">
          <strong className="font-semibold text-ink">
            {countOf(tracked, "seller")} {tracked === 1 ? "is" : "are"} already tracked
          </strong>{" "}
          {work.inputs.updatesExisting
            ? "and will be updated with your tags, notes and preferences, not added again."
            : `and won't be added again. Tick “${UPDATE_BOX}” below to update them instead.`}
        </Callout>
      )}
      {/* Locked during a check, because the response replaces the whole list. */}
      <fieldset disabled={work.isChecking} className="contents">
        <ReviewTable rows={rows} editRow={work.editRow} dropRow={work.dropRow} />
      </fieldset>
      {!isAura && buttons}
      <ImportOptions {...work} />
    </>
  );
}

const ImportOptions = ({ inputs, change, prefs, failure }: SellerImport) => (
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
        onChange={(event) => change({ tags: event.target.value })}
      />
    </FormField>
    <Label className="w-fit gap-2.5 font-normal text-copy">
      <Checkbox
        aria-label="Update sellers already tracked"
        checked={inputs.updatesExisting}
        onCheckedChange={(state) => change({ updatesExisting: state === true })}
      />
      {UPDATE_BOX}
    </Label>
    <Disclosure
      summary={`Alert preferences${prefs.changed.size > 0 ? ` (${prefs.changed.size} changed)` : ""}`}
    >
      <StorefrontPrefsForm
        idPrefix="import-prefs"
        value={prefs.value}
        changed={prefs.changed}
        failure={failure}
        onChange={prefs.onChange}
      />
    </Disclosure>
  </section>
);
