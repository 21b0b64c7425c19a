/*
 * Lets the user edit where a SKU is bought and which targets it has, below two figures calculated
 * from the saved settings. The row and plan become form texts once, the schema checks them on each
 * change, and send passes the parsed values to the saveSettings mutation. The submit button goes
 * through renderInFooter to the drawer's footer, outside the form element, and is tied to the form
 * by its id. The figures, the lead link and the saved product link read the row, so typing doesn't
 * change them.
 */
import { ExternalLink } from "lucide-react";
import { useId, useState } from "react";
import type { InventoryRow, RestockPlanSettings } from "#core/api/records/inventory.ts";
import { useProductLead } from "#features/sourcing/use-product-lead.ts";
import { leadLink } from "#features/sourcing/use-save-lead.ts";
import { formatPercent, joinWithDots } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { StatCell, StatGrid } from "#ui/display/stat-grid.tsx";
import { TONE_TEXT_CLASS } from "#ui/display/tone.tsx";
import { openExternalLink } from "#ui/external.ts";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import { NumberField, TextareaField, TextField } from "#ui/form/text-fields.tsx";
import { type FormHandle, useForm } from "#ui/form/use-form.ts";
import { getEdits } from "#ui/form/values.ts";
import { MoneyAmount, useCurrency } from "#ui/money/money-currency.tsx";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import { useProductNotes } from "#ui/product/product-notes.tsx";
import { discountSummary, getProjectedRoiTone, UNKNOWN_ROI_REASON } from "../data/inventory-texts.ts";
import { type FormTabProps, SkuSection } from "./sku-section.tsx";
import { createSourcingSchema, toSourcingValues } from "./sourcing-form.ts";

/**
 * The names are keys of both the form and the plan, so one loop can bind each field and show the
 * workspace's value as its placeholder. "as const" keeps them narrow enough for that.
 */
const DAY_FIELDS = [
  ["lead_days", "Lead days"],
  ["target_days", "Cover days"],
  ["alert_days", "Alert days"],
] as const;

/**
 * An unknown projection is reported before the target is looked at, because there is nothing to
 * compare yet. The comparison itself comes ready in meets_roi_target: with a target of 30 and
 * true, the text is "Meets your 30% target".
 */
function describeRoiTarget({ projected_roi_pct, roi_target_pct, meets_roi_target }: InventoryRow): string {
  if (projected_roi_pct === null) return UNKNOWN_ROI_REASON;
  if (roi_target_pct === null) return "No ROI target set";
  return `${meets_roi_target ? "Meets" : "Below"} your ${formatPercent(roi_target_pct, 0)} target`;
}

/** Links to the product's lead. The original supplier and its URL may only be saved there. */
function LeadButton({ asin }: { asin: string }) {
  // Until a lead is loaded, or if the product has none, the component renders no link.
  const { data: lead } = useProductLead(asin);
  return (
    lead && (
      <Button asChild variant="link" className="max-w-72">
        <Link href={leadLink(lead, lead.plane)}>
          <span className="truncate">{joinWithDots("Lead", lead.supplier_name)}</span>
        </Link>
      </Button>
    )
  );
}

export function SkuSourcingTab({
  row,
  plan,
  mutations: { saveSettings },
  renderInFooter,
}: FormTabProps & { plan: RestockPlanSettings | undefined }) {
  // The footer button is outside the form in the DOM, so it needs this id to submit the form.
  const formId = useId();
  // The state initializer runs once per mount, so a refreshed row doesn't replace the starting
  // values while someone is typing. Another SKU gets new defaults because the drawer remounts the
  // tab by its seller_sku.
  const [defaults] = useState(() => toSourcingValues(row, plan));
  // Built on each render, so that the price check follows the current currency.
  const schema = createSourcingSchema(useCurrency());
  const form: FormHandle<typeof defaults> = useForm({
    unsavedName: "this SKU",
    recordId: row.seller_sku,
    schema,
    defaults,
    validateOn: "change",
    // The unedited texts go through the same schema as the edited ones, so getEdits receives
    // parsed values on both sides and not raw text on one. The three days come after the spread
    // and therefore override whatever it contains for them. The returned promise lets the form
    // follow the outcome of the save.
    send(settings, uneditedValues) {
      const { lead_days, target_days, alert_days } = settings;
      return saveSettings.runAsync({
        seller_sku: row.seller_sku,
        ...getEdits(settings, schema.safeParse(uneditedValues).data),
        // Always send the days, even if they weren't edited. If the SKU's own days match the workspace's settings, the
        // fields are empty. Saving empty fields makes the SKU follow those settings.
        lead_days,
        target_days,
        alert_days,
      });
    },
    errorMessage: "Couldn't save",
  });
  // These notes belong to the ASIN, while the notes field belongs to the SKU. They are therefore
  // shown only as that field's hint and aren't part of what is saved here.
  const productNotes = useProductNotes(row.asin);
  // Watching all values renders the tab again on each edit, so the submit button follows the whole
  // schema. That includes the ROI target's range of -100 to 10,000, which is checked on the object
  // and not on its field.
  const isValid = schema.safeParse(form.watch()).success;
  const savedLink = row.source_url?.match(/^https:\/\/.+/i)?.[0];

  return (
    <>
      <StatGrid cols={2}>
        <StatCell label="Cost at the source" detail={discountSummary(row) ?? "No discounts entered"}>
          <MoneyAmount v={row.effective_source_cost} fallback={<UnknownValue />} />
        </StatCell>
        <StatCell label="Projected ROI" detail={describeRoiTarget(row)}>
          <span className={TONE_TEXT_CLASS[getProjectedRoiTone(row)]}>
            {formatPercent(row.projected_roi_pct, 0) ?? <UnknownValue />}
          </span>
        </StatCell>
      </StatGrid>
      <Form id={formId} form={form} className="grid gap-5">
        <SkuSection title="Where you buy it" aside={row.asin && <LeadButton asin={row.asin} />}>
          <div className="grid grid-cols-6 gap-x-3 gap-y-4">
            <TextField form={form} name="source_name" label="Store or supplier" className="col-span-3" />
            <NumberField
              form={form}
              name="source_price"
              label="Price there"
              hint="What you pay before discounts"
              className="col-span-3"
            />
            <div className="col-span-6 flex items-start gap-2">
              <TextField
                form={form}
                name="source_url"
                type="url"
                label="Product link"
                hint="Saved for you to open. Zanquill never visits it."
                className="flex-1"
              />
              {savedLink && (
                <Button
                  type="button"
                  size="icon"
                  aria-label="Open the saved link"
                  title="Open the saved link"
                  className="mt-5.5 aura:mt-6.5"
                  onClick={() => openExternalLink(savedLink)}
                >
                  <ExternalLink aria-hidden="true" />
                </Button>
              )}
            </div>
            <NumberField
              form={form}
              name="coupon_pct"
              label="Coupon %"
              placeholder="0"
              className="col-span-2"
            />
            <NumberField
              form={form}
              name="gift_card_pct"
              label="Gift card %"
              placeholder="0"
              className="col-span-2"
            />
            <NumberField
              form={form}
              name="cashback_pct"
              label="Cashback %"
              placeholder="0"
              className="col-span-2"
            />
          </div>
        </SkuSection>
        <SkuSection title="Targets">
          <div className="grid grid-cols-4 gap-3">
            <NumberField form={form} name="roi_target_pct" label="ROI target %" />
            {DAY_FIELDS.map(([name, label]) => (
              <NumberField
                key={name}
                form={form}
                name={name}
                label={label}
                inputMode="numeric"
                placeholder={plan && String(plan[name])}
              />
            ))}
          </div>
          <p className="mt-0.5 mb-3 text-ink-3 text-label">
            Leave the day fields empty to use your workspace defaults.
          </p>
          <TextareaField form={form} name="notes" label="Notes" optional rows={2} hint={productNotes} />
        </SkuSection>
        {renderInFooter(
          <SubmitButton form={form} formId={formId} disabled={!isValid || saveSettings.pending}>
            Save sourcing
          </SubmitButton>,
        )}
      </Form>
    </>
  );
}
