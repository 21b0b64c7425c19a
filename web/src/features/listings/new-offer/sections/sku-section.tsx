/*
 * Lets the seller type a SKU or have one generated from a format, and reports whether a typed SKU
 * can be used. One layout decides by whether the field is blank, the other by an explicit mode
 * switch. In both, the form's `sku` is the shared value: a blank one goes with the format preview,
 * a typed one with the availability check.
 */
import { type ReactNode, useState } from "react";
import type { SkuCheck } from "#core/api/records/listings.ts";
import { formatDateTime } from "#shared/format.ts";
import { TimeDependentText } from "#ui/display/relative-time.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { SegmentedFilter } from "#ui/filter/segmented-filter.tsx";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { useSkuCheck } from "../../data/queries.ts";
import { MAX_SKU_LENGTH } from "../../offer-terms.ts";
import { timestampAge } from "../../parts/format.ts";
import { Note } from "../../parts/notices.tsx";
import { OfferField, type SectionProps } from "./offer-field.tsx";
import { SkuFormatPreview } from "./sku-format-preview.tsx";

const FIELD_PROPS = { name: "sku", label: "SKU", maxLength: MAX_SKU_LENGTH, spellCheck: false } as const;

/**
 * The value is trimmed before the choice, so a field with only spaces still shows the format
 * preview.
 */
const SleekSkuSection = ({ flow }: SectionProps) => (
  <div className="grid gap-3">
    <OfferField
      flow={flow}
      {...FIELD_PROPS}
      optional
      hint="Type your own, or leave it blank to make one from a SKU format."
    />
    {flow.form.sku.trim() ? <SkuAvailability flow={flow} /> : <SkuFormatPreview flow={flow} />}
  </div>
);

const SKU_MODES = [
  { value: "format", label: "Generate from a SKU format" },
  { value: "own", label: "Type my own" },
];

function AuraSkuSection({ flow }: SectionProps) {
  // The form is read only for the initial mode. After that the mode is separate state, so emptying
  // the field by hand doesn't switch to the preview.
  const [mode, setMode] = useState(flow.form.sku ? "own" : "format");
  function changeMode(newMode: string): void {
    setMode(newMode);
    // A typed SKU left in the form would still be sent while the preview is on screen. Switching
    // back to "own" therefore starts with an empty field.
    if (newMode === "format") flow.set({ sku: "" });
  }
  return (
    <div className="grid gap-3">
      <SegmentedFilter label="SKU" items={SKU_MODES} value={mode} onChange={changeMode} />
      {mode === "own" ? (
        <>
          <OfferField flow={flow} {...FIELD_PROPS} hint="Up to 40 letters, digits, '-', '_' or '.'." />
          {!flow.visibleErrors.sku && <SkuAvailability flow={flow} />}
        </>
      ) : (
        <SkuFormatPreview flow={flow} />
      )}
    </div>
  );
}

export const OfferSkuSection = byLayout(SleekSkuSection, AuraSkuSection);

/**
 * The layouts rank the two failures differently. For a SKU that is both taken and invalid, the
 * first says it is taken and the second lists the problems.
 */
const renderAvailability = byLayout<(check: SkuCheck) => ReactNode>(
  ({ sku, valid, taken, problems, listings_synced_at: syncedAt }) =>
    taken || !valid ? (
      <StatusText tone="fail">
        {taken ? `${sku} is already one of your SKUs.` : problems.join(" ")}
      </StatusText>
    ) : (
      <>
        <StatusText tone="pass">{sku} is free</StatusText>{" "}
        {syncedAt ? `(checked against SKUs read ${formatDateTime(syncedAt)})` : "(no SKU import yet)"}
      </>
    ),
  ({ valid, taken, problems, listings_synced_at: syncedAt }) => {
    const validSkuText = taken ? "Already used by one of your listings." : "Available.";
    return (
      <>
        <StatusText tone={valid && !taken ? "pass" : "fail"}>
          {valid ? validSkuText : problems.join(" ")}
        </StatusText>{" "}
        {syncedAt ? (
          <TimeDependentText
            getText={() => `Checked against your listings as imported ${timestampAge(syncedAt)}.`}
          />
        ) : (
          "Import your listings for a complete check."
        )}
      </>
    );
  },
);

/**
 * The check runs on the text as it was 400 ms ago, so its answer can lag behind the field. After
 * "AB-1" becomes "AB-12", the answer for "AB-1" no longer matches `sku` and is hidden until the
 * new one arrives.
 */
function SkuAvailability({ flow }: SectionProps) {
  const sku = flow.form.sku.trim();
  const check = useSkuCheck(useDebouncedValue(sku, 400)).data;
  // Ignore the check for the SKU that is reserved for this offer, because it would show as taken.
  const isApplicable = check && check.sku === sku && sku !== flow.reservedSku;
  return (
    <Note aria-live="polite" className="min-h-lh">
      {isApplicable && renderAvailability(check)}
    </Note>
  );
}
