import { type ReactNode, useState } from "react";
import type { SkuCheck } from "#core/api/records/listings.ts";
import { formatDateTime } from "#shared/format.ts";
import { TimedText } from "#ui/display/relative-time.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { SegmentedFilter } from "#ui/filter/segmented-filter.tsx";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { useSkuCheck } from "../../data/queries.ts";
import { SKU_LENGTH } from "../../offer-terms.ts";
import { Note } from "../../parts/notices.tsx";
import { timestampAge } from "../../parts/words.ts";
import { OfferField, type SectionProps } from "./offer-field.tsx";
import { SkuFormatPreview } from "./sku-format-preview.tsx";

const FIELD = { name: "sku", label: "SKU", maxLength: SKU_LENGTH, spellCheck: false } as const;

const SleekSkuSection = ({ flow }: SectionProps) => (
  <div className="grid gap-3">
    <OfferField
      flow={flow}
      {...FIELD}
      optional
      hint="Type your own, or leave it blank to make one from a SKU format."
    />
    {flow.form.sku.trim() ? <SkuAvailability flow={flow} /> : <SkuFormatPreview flow={flow} />}
  </div>
);

const WAYS = [
  { value: "format", label: "Generate from a SKU format" },
  { value: "own", label: "Type my own" },
];

function AuraSkuSection({ flow }: SectionProps) {
  const [way, setWay] = useState(flow.form.sku ? "own" : "format");
  function choose(chosen: string): void {
    setWay(chosen);
    if (chosen === "format") flow.set({ sku: "" });
  }
  return (
    <div className="grid gap-3">
      <SegmentedFilter label="SKU" items={WAYS} value={way} onChange={choose} />
      {way === "own" ? (
        <>
          <OfferField flow={flow} {...FIELD} hint="Up to 40 letters, digits, '-', '_' or '.'." />
          {!flow.shown.sku && <SkuAvailability flow={flow} />}
        </>
      ) : (
        <SkuFormatPreview flow={flow} />
      )}
    </div>
  );
}

export const OfferSkuSection = byLayout(SleekSkuSection, AuraSkuSection);

const availability = byLayout<(check: SkuCheck) => ReactNode>(
  ({ sku, valid, taken, problems, listings_synced_at: at }) =>
    taken || !valid ? (
      <StatusText tone="fail">
        {taken ? `${sku} is already one of your SKUs.` : problems.join(" ")}
      </StatusText>
    ) : (
      <>
        <StatusText tone="pass">{sku} is free</StatusText>{" "}
        {at ? `(checked against SKUs read ${formatDateTime(at)})` : "(no SKU import yet)"}
      </>
    ),
  ({ valid, taken, problems, listings_synced_at: at }) => (
    <>
      <StatusText tone={valid && !taken ? "pass" : "fail"}>
        {!valid ? problems.join(" ") : taken ? "Already used by one of your listings." : "Available."}
      </StatusText>{" "}
      {at ? (
        <TimedText of={() => `Checked against your listings as imported ${timestampAge(at)}.`} />
      ) : (
        "Import your listings for a complete check."
      )}
    </>
  ),
);

function SkuAvailability({ flow }: SectionProps) {
  const sku = flow.form.sku.trim();
  const check = useSkuCheck(useDebouncedValue(sku, 400)).data;
  // Ignore the check for the SKU that is reserved for this offer, because it would show as taken.
  const applies = check && check.sku === sku && sku !== flow.ownSku;
  return (
    <Note aria-live="polite" className="min-h-lh">
      {applies && availability(check)}
    </Note>
  );
}
