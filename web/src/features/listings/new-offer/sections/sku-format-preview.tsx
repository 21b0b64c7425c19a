import type { ReactNode } from "react";
import type { SkuTemplate } from "#core/api/records/listings.ts";
import { TextLink } from "#ui/controls/text-link.tsx";
import { blankToNull } from "#ui/controls/typed-text.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { PartMissing } from "#ui/status/states.tsx";
import { listingErrorMessage } from "../../data/listing-errors.ts";
import { useSkuTemplates } from "../../data/queries.ts";
import { useSkuExample } from "../../data/use-sku-example.ts";
import { BUILTIN_SKU_FORMAT } from "../../offer-terms.ts";
import { Code } from "../../parts/badges.tsx";
import { ChoiceField, formatChoices } from "../../parts/choice-field.tsx";
import { Note } from "../../parts/notices.tsx";
import { SKU_FORMATS_PATH } from "../../parts/page-frame.tsx";
import type { SectionProps } from "./offer-field.tsx";

const formatsLink = (words: string) => <TextLink href={SKU_FORMATS_PATH}>{words}</TextLink>;

interface PreviewWords {
  noFormats: ReactNode;
  lead: (format: SkuTemplate | undefined) => string;
  /** Shown instead of an example until the ASIN is complete. If undefined, the example uses sample values. */
  noAsin?: string;
  working: string;
  taken: string;
  free: string;
  showsFailure: boolean;
}

const WORDS = byLayout<PreviewWords>(
  {
    noFormats: <>No SKU formats of your own yet. {formatsLink("Create one")} to control how SKUs look.</>,
    lead: (format) => `${format?.name ?? "Built-in format"}: `,
    working: "Working out the SKU…",
    taken: "Taken right now: another value is drawn when the offer is saved.",
    free: "Example only. The final SKU is reserved when the offer is saved or sent.",
    showsFailure: false,
  },
  {
    noFormats: (
      <>
        No SKU formats yet, so the built-in one is used: {BUILTIN_SKU_FORMAT}.{" "}
        {formatsLink("Set up SKU formats")}
      </>
    ),
    lead: () => "SKU preview · ",
    noAsin: "Enter the ASIN to preview the SKU.",
    working: "Working it out…",
    taken: "Already used; a new one is generated on send.",
    free: "Final value is reserved when you save or send.",
    showsFailure: true,
  },
);

export function SkuFormatPreview({ flow }: SectionProps) {
  const { data: formats, isLoading, isLoadingError, refetch } = useSkuTemplates();
  if (isLoading) return null;
  if (isLoadingError) return <PartMissing onRetry={refetch}>Couldn't load your SKU formats.</PartMissing>;
  const chosen =
    formats?.find(({ id }) => id === flow.form.template_id) ?? formats?.find(({ is_default }) => is_default);
  return (
    <>
      {formats?.length === 0 && <Note>{WORDS.noFormats}</Note>}
      {formats && formats.length > 0 && (
        <ChoiceField
          label="SKU format"
          none={chosen ? undefined : "Choose a format"}
          choices={formatChoices(formats)}
          value={chosen?.id ?? null}
          onChange={(id) => flow.set({ template_id: id || null })}
        />
      )}
      <SkuExample flow={flow} format={chosen} />
    </>
  );
}

function SkuExample({ flow: { form, asin }, format }: SectionProps & { format: SkuTemplate | undefined }) {
  const pattern = format?.pattern ?? BUILTIN_SKU_FORMAT;
  const withoutExample = asin ? undefined : WORDS.noAsin;
  const { example, error } = useSkuExample(
    withoutExample
      ? null
      : {
          pattern,
          template_id: format?.id ?? null,
          asin,
          condition: form.condition,
          fulfillment: form.fulfillment,
          cost: /^\d+(\.\d{1,2})?$/.test(form.cost) ? form.cost : null,
          supplier: blankToNull(form.supplier),
        },
  );
  const problem = error ? WORDS.showsFailure && listingErrorMessage(error) : example?.error;

  return (
    <div
      aria-live="polite"
      className="grid min-h-22 content-start gap-1 rounded-card p-3 inset-ring inset-ring-line"
    >
      <Note>
        {WORDS.lead(format)}
        <Code>{pattern}</Code>
      </Note>
      {example?.ok ? (
        <>
          <Code className="font-medium text-body text-ink">{example.sku}</Code>
          <Note className={example.taken ? "text-negative" : undefined}>
            {example.taken ? WORDS.taken : WORDS.free}
          </Note>
        </>
      ) : example || error ? (
        <Note className="text-negative">{problem}</Note>
      ) : (
        <Note>{withoutExample ?? WORDS.working}</Note>
      )}
    </div>
  );
}
