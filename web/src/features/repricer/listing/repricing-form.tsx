import { useWatch } from "react-hook-form";
import { z } from "zod";
import { repricerApi, repricerKeys } from "#core/api/operations/repricer.ts";
import type { RepricerListingChanges, RepricerListingDetail } from "#core/api/records/repricer.ts";
import { useLowPriceConfirm } from "#features/listings/use-low-price-confirm.tsx";
import { formatDateTime } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Form } from "#ui/form/form.tsx";
import { useNewerNotes } from "#ui/form/newer-notes.tsx";
import { MoneyField, TextareaField, TextField } from "#ui/form/text-fields.tsx";
import { type FormHandle, useForm } from "#ui/form/use-form.ts";
import { useChoices } from "#ui/hooks/use-choices.ts";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { Amount } from "../parts/amount.tsx";
import { ReadOnly, StrategySelect, SwitchControl } from "../parts/controls.tsx";
import { useRepricerStrategies } from "../parts/queries.ts";
import { repricerWrite, useRepricerRole, useRepricerWrite } from "../parts/requests.ts";
import { planUsageText, REPRICER_NOTES, sendsPrices } from "../parts/vocabulary.ts";
import { localInputToUtc } from "../time-zones.ts";
import { UNSAVED } from "./may-send-price.ts";

const onOff = (on: boolean) => (on ? "on" : "off");

type Choices = Pick<RepricerListingChanges, "strategy_id" | "enabled" | "hyperdrive" | "notes">;

function saidOf({ strategy_id, enabled, hyperdrive }: Choices): string {
  if (strategy_id) return "Strategy assigned and price recalculated.";
  if (enabled !== undefined) return `Repricing ${onOff(enabled)}.`;
  return hyperdrive === undefined ? "Note saved." : `Priority repricing ${onOff(hyperdrive)}.`;
}

export function ListingRepricingForm({ detail }: { detail: RepricerListingDetail }) {
  const { settings, limits } = detail;
  const { canWrite } = useRepricerRole();
  const strategies = useRepricerStrategies(settings.channel).data;
  const [chosen, update] = useChoices(settings, {
    key: repricerKeys.detail(settings.id),
    send: (changes: Choices) => repricerApi.updateListing(settings.id, changes),
    says: (_, changes) => saidOf(changes),
    ...repricerWrite("Not saved"),
  });
  const note: FormHandle<{ notes: string }> = useForm({
    unsaved: "your note",
    record: settings.id,
    schema: z.object({ notes: z.string() }),
    defaults: { notes: settings.notes ?? "" },
    send: (edited, unedited) =>
      newerNotes.send(
        edited,
        unedited,
        async () => (await repricerApi.listing(settings.id)).notes,
        () => update.runAsync({ notes: edited.notes || null }),
      ),
    fails: repricerWrite("Not saved").fails,
  });
  const newerNotes = useNewerNotes(note.watch("notes"));
  const plan = limits.find(({ key }) => key === "repricer.max_fast_listings");

  return (
    <ReadOnly value={!canWrite}>
      <div className="grid gap-4 text-copy">
        <StrategySelect
          instant
          strategies={strategies?.map(({ id, name, kind }) => ({
            id,
            name: kind === "maven" ? `${name} · Profit optimiser` : name,
          }))}
          value={chosen.strategy_id}
          onChange={(strategy_id) => update.run({ strategy_id })}
          className="max-w-sm"
        />
        <SwitchControl
          label="Repricing"
          hint="On: this listing follows its strategy (automatic changes need automatic repricing on)."
          value={chosen.enabled}
          onChange={(enabled) => update.run({ enabled })}
        />
        {settings.channel === "amazon" && (
          <SwitchControl
            label="Priority repricing"
            hint={REPRICER_NOTES.hyperdrive + (plan ? ` Your plan: ${planUsageText(plan)}.` : "")}
            value={chosen.hyperdrive}
            onChange={(hyperdrive) => update.run({ hyperdrive })}
          />
        )}
        <TextareaField
          form={note}
          name="notes"
          label="Notes"
          rows={3}
          disabled={!canWrite}
          hint={newerNotes.hint}
        />
        {canWrite && note.isDirty && (
          <Button size="sm" onClick={note.submit} className="justify-self-start">
            Save note
          </Button>
        )}
        <div className="grid gap-2">
          <PanelSubhead>Manual fixed price</PanelSubhead>
          {settings.mode === "manual" ? <FixedPrice detail={detail} /> : <FixPrice detail={detail} />}
        </div>
      </div>
    </ReadOnly>
  );
}

function FixedPrice({ detail: { settings, automation } }: { detail: RepricerListingDetail }) {
  const { current_price, manual_price, map_price } = settings;
  const isSent = Number(current_price) === Math.max(Number(manual_price), Number(map_price));
  const resume = useRepricerWrite({
    send: () => repricerApi.resume(settings.id),
    says: "Back to automatic pricing.",
  });
  return (
    <div className="flex flex-wrap items-center justify-between gap-3">
      <p>
        Fixed at <Amount of={settings.manual_price} /> until{" "}
        {formatDateTime(settings.manual_until) ?? "you resume"}. It never goes below MAP.
        {!isSent && !sendsPrices(automation) && " It hasn't been sent yet: choose Replay & submit."}
      </p>
      {useRepricerRole().canWrite && <Button onClick={() => resume.run()}>Resume automatic pricing</Button>}
    </div>
  );
}

/** Accepts any text, because the service validates the amount. */
const FIXED_PRICE = z.object({ price: z.string(), until: z.string() });

function FixPrice({ detail: { settings, automation } }: { detail: RepricerListingDetail }) {
  const { canWrite } = useRepricerRole();
  const isSent = sendsPrices(automation);
  const fix = useRepricerWrite({
    send: ({ price, until }: z.infer<typeof FIXED_PRICE>) =>
      repricerApi.manualPrice(settings.id, { price, until: localInputToUtc(until) }),
    waitsForRefresh: true,
    says: isSent
      ? "Fixed price set. It will be sent within five minutes."
      : "Fixed price set. Submit it from the activity log.",
    fails: "Not set",
  });
  const { currency, computed_limits } = settings;
  const lowPrice = useLowPriceConfirm("current price", currency, computed_limits?.min_price);
  const form = useForm({
    unsaved: UNSAVED.fixedPrice,
    record: settings.id,
    schema: FIXED_PRICE,
    defaults: { price: "", until: "" },
    onSubmit: (fixed) => lowPrice.confirm(fixed.price, settings.current_price, () => fix.run(fixed)),
  });
  const price = useWatch({ control: form.control, name: "price" });
  const field = { form, disabled: !canWrite };
  return (
    <>
      <p className="text-ink-2">
        Hold one price instead of the strategy.{" "}
        {isSent
          ? "Automatic repricing sends it within five minutes and ends it on time."
          : "The decision appears under Price history; Submit price sends it. When the time is up, submit the old price too."}
      </p>
      <Form form={form} className="flex flex-wrap items-end gap-3">
        <MoneyField {...field} name="price" label="Price" className="w-32" />
        <TextField {...field} name="until" label="Until (your local time)" optional type="datetime-local" />
        {canWrite && (
          <Button type="submit" loading={fix.pending} disabled={!price || fix.pending} className="h-field">
            Set fixed price
          </Button>
        )}
      </Form>
      {lowPrice.dialog}
    </>
  );
}
