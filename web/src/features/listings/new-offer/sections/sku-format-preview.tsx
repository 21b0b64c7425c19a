/*
 * Lets the seller pick the SKU format for a new offer and shows an example SKU made with it. The
 * formats are loaded first. The one in effect is then worked out once and passed to both the
 * picker and the example, so the two can't disagree. A choice goes back to the form through
 * `flow.set`, and the next render derives the example again from the form's current values.
 * Wording and a few behaviours differ by layout through `TEXTS`.
 */
import type { ReactNode } from "react";
import type { SkuTemplate } from "#core/api/records/listings.ts";
import { TextLink } from "#ui/controls/text-link.tsx";
import { blankToNull } from "#ui/controls/typed-text.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { PartialDataNotice } from "#ui/status/states.tsx";
import { listingErrorMessage } from "../../data/listing-errors.ts";
import { useSkuTemplates } from "../../data/queries.ts";
import { useSkuExample } from "../../data/use-sku-example.ts";
import { BUILTIN_SKU_FORMAT } from "../../offer-terms.ts";
import { Code } from "../../parts/badges.tsx";
import { ChoiceField, getFormatOptions } from "../../parts/choice-field.tsx";
import { Note } from "../../parts/notices.tsx";
import { SKU_FORMATS_PATH } from "../../parts/page-frame.tsx";
import type { SectionProps } from "./offer-field.tsx";

const renderFormatsLink = (label: string) => <TextLink href={SKU_FORMATS_PATH}>{label}</TextLink>;

interface PreviewTexts {
  noFormatsNote: ReactNode;
  getPrefix: (format: SkuTemplate | undefined) => string;
  /** Shown instead of an example until the ASIN is complete. If undefined, the example uses sample values. */
  missingAsinNote?: string;
  loadingNote: string;
  takenNote: string;
  availableNote: string;
  /**
   * Covers failed requests only. A problem reported inside the example itself is shown in both
   * layouts.
   */
  showsError: boolean;
}

const TEXTS = byLayout<PreviewTexts>(
  {
    noFormatsNote: (
      <>No SKU formats of your own yet. {renderFormatsLink("Create one")} to control how SKUs look.</>
    ),
    getPrefix: (format) => `${format?.name ?? "Built-in format"}: `,
    loadingNote: "Working out the SKU…",
    takenNote: "Taken right now: another value is drawn when the offer is saved.",
    availableNote: "Example only. The final SKU is reserved when the offer is saved or sent.",
    showsError: false,
  },
  {
    noFormatsNote: (
      <>
        No SKU formats yet, so the built-in one is used: {BUILTIN_SKU_FORMAT}.{" "}
        {renderFormatsLink("Set up SKU formats")}
      </>
    ),
    getPrefix: () => "SKU preview · ",
    missingAsinNote: "Enter the ASIN to preview the SKU.",
    loadingNote: "Working it out…",
    takenNote: "Already used; a new one is generated on send.",
    availableNote: "Final value is reserved when you save or send.",
    showsError: true,
  },
);

export function SkuFormatPreview({ flow }: SectionProps) {
  const { data: formats, isLoading, isLoadingError, refetch } = useSkuTemplates();
  if (isLoading) return null;
  if (isLoadingError)
    return <PartialDataNotice onRetry={refetch}>Couldn't load your SKU formats.</PartialDataNotice>;
  // The chosen format wins, then the default one. With `template_id` null and formats A and B,
  // where B is the default, B is shown although the form still holds null. An id that isn't in the
  // list falls back the same way. If there is no default either, this is undefined and the example
  // uses the built-in pattern.
  const selectedFormat =
    formats?.find(({ id }) => id === flow.form.template_id) ?? formats?.find(({ is_default }) => is_default);
  return (
    <>
      {formats?.length === 0 && <Note>{TEXTS.noFormatsNote}</Note>}
      {formats && formats.length > 0 && (
        <ChoiceField
          label="SKU format"
          emptyLabel={selectedFormat ? undefined : "Choose a format"}
          options={getFormatOptions(formats)}
          value={selectedFormat?.id ?? null}
          onChange={(id) => flow.set({ template_id: id || null })}
        />
      )}
      <SkuExample flow={flow} format={selectedFormat} />
    </>
  );
}

function SkuExample({ flow: { form, asin }, format }: SectionProps & { format: SkuTemplate | undefined }) {
  const pattern = format?.pattern ?? BUILTIN_SKU_FORMAT;
  // Without a `missingAsinNote`, the example is requested even while `asin` is null.
  const needsAsin = !asin && TEXTS.missingAsinNote !== undefined;
  // Half-typed amounts must not reach the example. "12" and "12.50" pass, while "", "12." and
  // "1.234" fail and are sent as null.
  const isCostValid = /^\d+(\.\d{1,2})?$/.test(form.cost);
  const { example, error } = useSkuExample(
    needsAsin
      ? null
      : {
          pattern,
          template_id: format?.id ?? null,
          asin,
          condition: form.condition,
          fulfillment: form.fulfillment,
          cost: isCostValid ? form.cost : null,
          supplier: blankToNull(form.supplier),
        },
  );
  // There are two ways to fail: the request itself (`error`), or an answer with `ok` false that
  // carries its own `error` text.
  const hasError = Boolean(error) || example?.ok === false;
  const errorText = error ? TEXTS.showsError && listingErrorMessage(error) : example?.error;

  return (
    <div
      aria-live="polite"
      className="grid min-h-22 content-start gap-1 rounded-card p-3 inset-ring inset-ring-line"
    >
      <Note>
        {TEXTS.getPrefix(format)}
        <Code>{pattern}</Code>
      </Note>
      {example?.ok && (
        <>
          <Code className="font-medium text-body text-ink">{example.sku}</Code>
          <Note className={example.taken ? "text-negative" : undefined}>
            {example.taken ? TEXTS.takenNote : TEXTS.availableNote}
          </Note>
        </>
      )}
      {hasError && <Note className="text-negative">{errorText}</Note>}
      {!example && !error && <Note>{needsAsin ? TEXTS.missingAsinNote : TEXTS.loadingNote}</Note>}
    </div>
  );
}
