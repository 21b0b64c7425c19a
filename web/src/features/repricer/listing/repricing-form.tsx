/*
 * Edits how a single listing is repriced: its strategy, its switches, its note and a manual fixed
 * price. The strategy and the switches save as soon as they change, through one autosave, and the
 * note goes through that same autosave after its own form has checked for a conflicting edit. The
 * fixed price is written separately. Its part of the page shows either a form or a summary,
 * depending on the stored mode, so setting or resuming a price swaps the two once the detail is
 * refetched. Users without write access see the values with the controls disabled or left out.
 */
import { useWatch } from "react-hook-form";
import { z } from "zod";
import { repricerApi, repricerKeys } from "#core/api/operations/repricer.ts";
import type { RepricerListingChanges, RepricerListingDetail } from "#core/api/records/repricer.ts";
import { useLowPriceConfirm } from "#features/listings/use-low-price-confirm.tsx";
import { formatDateTime } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Form } from "#ui/form/form.tsx";
import { useNotesConflict } from "#ui/form/notes-conflict.tsx";
import { MoneyField, TextareaField, TextField } from "#ui/form/text-fields.tsx";
import { type FormHandle, useForm } from "#ui/form/use-form.ts";
import { useAutosave } from "#ui/hooks/use-autosave.ts";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { Amount } from "../parts/amount.tsx";
import { ReadOnlyContext, StrategySelect, SwitchControl } from "../parts/controls.tsx";
import { useRepricerStrategies } from "../parts/queries.ts";
import { getRepricerWriteOptions, useRepricerRole, useRepricerWrite } from "../parts/requests.ts";
import { isAutomationActive, planUsageText, REPRICER_NOTES } from "../parts/vocabulary.ts";
import { localInputToUtc } from "../time-zones.ts";
import { UNSAVED_NAMES } from "./can-send-price.ts";

const formatOnOff = (isOn: boolean) => (isOn ? "on" : "off");

type SettingChanges = Pick<RepricerListingChanges, "strategy_id" | "enabled" | "hyperdrive" | "notes">;

/**
 * Expects one changed setting at a time and names the first it finds. The switches are compared
 * with undefined because false is a real change: `{ enabled: false }` gives "Repricing off." A
 * change with only notes, even null, falls through to "Note saved."
 */
function getSuccessMessage({ strategy_id, enabled, hyperdrive }: SettingChanges): string {
  if (strategy_id) return "Strategy assigned and price recalculated.";
  if (enabled !== undefined) return `Repricing ${formatOnOff(enabled)}.`;
  return hyperdrive === undefined ? "Note saved." : `Priority repricing ${formatOnOff(hyperdrive)}.`;
}

export function ListingRepricingForm({ detail }: { detail: RepricerListingDetail }) {
  const { settings, limits } = detail;
  const { canWrite } = useRepricerRole();
  const strategies = useRepricerStrategies(settings.channel).data;
  // `currentSettings` is what the strategy select and the switches show, so they follow the user's
  // latest choice while `settings` still holds the loaded values.
  const [currentSettings, update] = useAutosave(settings, {
    key: repricerKeys.detail(settings.id),
    send: (changes: SettingChanges) => repricerApi.updateListing(settings.id, changes),
    successMessage: (_, changes) => getSuccessMessage(changes),
    ...getRepricerWriteOptions("Not saved"),
  });
  // The note has its own form because it is saved by a button, not on each keystroke.
  const noteForm: FormHandle<{ notes: string }> = useForm({
    unsavedName: "your note",
    recordId: settings.id,
    schema: z.object({ notes: z.string() }),
    defaults: { notes: settings.notes ?? "" },
    // `notesConflict` is declared further down and itself needs this form. That works because
    // `send` runs only on a submit, when both exist. The stored note is read again through the
    // callback so that it can be compared with the one the user started from. An emptied note is
    // sent as null.
    send: (edited, original) =>
      notesConflict.send(
        edited,
        original,
        async () => (await repricerApi.listing(settings.id)).notes,
        () => update.runAsync({ notes: edited.notes || null }),
      ),
    errorMessage: getRepricerWriteOptions("Not saved").errorMessage,
  });
  const notesConflict = useNotesConflict(noteForm.watch("notes"));
  // Undefined when the plan has no such limit. The hint then leaves out the sentence about the
  // plan.
  const planLimit = limits.find(({ key }) => key === "repricer.max_fast_listings");

  return (
    <ReadOnlyContext value={!canWrite}>
      <div className="grid gap-4 text-copy">
        <StrategySelect
          instant
          strategies={strategies?.map(({ id, name, kind }) => ({
            id,
            name: kind === "maven" ? `${name} · Profit optimiser` : name,
          }))}
          value={currentSettings.strategy_id}
          onChange={(strategy_id) => update.run({ strategy_id })}
          className="max-w-sm"
        />
        <SwitchControl
          label="Repricing"
          hint="On: this listing follows its strategy (automatic changes need automatic repricing on)."
          value={currentSettings.enabled}
          onChange={(enabled) => update.run({ enabled })}
        />
        {settings.channel === "amazon" && (
          <SwitchControl
            label="Priority repricing"
            hint={REPRICER_NOTES.hyperdrive + (planLimit ? ` Your plan: ${planUsageText(planLimit)}.` : "")}
            value={currentSettings.hyperdrive}
            onChange={(hyperdrive) => update.run({ hyperdrive })}
          />
        )}
        <TextareaField
          form={noteForm}
          name="notes"
          label="Notes"
          rows={3}
          disabled={!canWrite}
          hint={notesConflict.hint}
        />
        {canWrite && noteForm.isDirty && (
          <Button size="sm" onClick={noteForm.submit} className="justify-self-start">
            Save note
          </Button>
        )}
        <div className="grid gap-2">
          <PanelSubhead>Manual fixed price</PanelSubhead>
          {settings.mode === "manual" ? (
            <FixedPriceSummary detail={detail} />
          ) : (
            <FixedPriceForm detail={detail} />
          )}
        </div>
      </div>
    </ReadOnlyContext>
  );
}

/**
 * Shown while the listing's mode is manual. Resuming ends the fixed price, and the message then
 * depends on automation: without it, the user still has to send the new price.
 */
function FixedPriceSummary({ detail: { settings, automation } }: { detail: RepricerListingDetail }) {
  const { current_price, manual_price, map_price } = settings;
  // MAP is a floor for the fixed price: a manual price of 10 with a MAP of 12 gives 12. A null MAP
  // becomes 0 and so has no effect.
  const fixedPrice = Math.max(Number(manual_price), Number(map_price));
  // Both sides are numbers, so "321" and "321.00" count as equal. Comparing the texts would report
  // a sent price as unsent.
  const isSent = Number(current_price) === fixedPrice;
  const resume = useRepricerWrite({
    send: () => repricerApi.resume(settings.id),
    successMessage: isAutomationActive(automation)
      ? "Back to automatic pricing."
      : "Back to automatic pricing. Choose Replay & submit to send the new price.",
  });
  return (
    <div className="flex flex-wrap items-center justify-between gap-3">
      <p>
        Fixed at <Amount value={settings.manual_price} /> until{" "}
        {formatDateTime(settings.manual_until) ?? "you resume"}. It never goes below MAP.
        {!isSent && !isAutomationActive(automation) && " It hasn't been sent yet: choose Replay & submit."}
      </p>
      {useRepricerRole().canWrite && <Button onClick={() => resume.run()}>Resume automatic pricing</Button>}
    </div>
  );
}

/** Accepts any text, because the service validates the amount. */
const FIXED_PRICE_SCHEMA = z.object({ price: z.string(), until: z.string() });

/**
 * Entering a price passes through the low price question first and is saved only from its
 * callback. The wording around the form follows automation, since that decides whether the user
 * must submit the price afterwards.
 */
function FixedPriceForm({ detail: { settings, automation } }: { detail: RepricerListingDetail }) {
  const { canWrite } = useRepricerRole();
  const isSentAutomatically = isAutomationActive(automation);
  // The time is typed in the user's local time and converted to UTC before it is sent.
  const saveFixedPrice = useRepricerWrite({
    send: ({ price, until }: z.infer<typeof FIXED_PRICE_SCHEMA>) =>
      repricerApi.manualPrice(settings.id, { price, until: localInputToUtc(until) }),
    awaitsRefetch: true,
    successMessage: isSentAutomatically
      ? "Fixed price set. It will be sent within five minutes."
      : "Fixed price set. Submit it from the activity log.",
    errorMessage: "Not set",
  });
  const { currency, computed_limits } = settings;
  // The computed min is passed along because a fixed price may go below it: it limits the
  // strategy, and the user is told so. It is undefined if the listing has no computed limits.
  const lowPriceConfirm = useLowPriceConfirm("current price", currency, computed_limits?.min_price);
  const form = useForm({
    unsavedName: UNSAVED_NAMES.fixedPrice,
    recordId: settings.id,
    schema: FIXED_PRICE_SCHEMA,
    defaults: { price: "", until: "" },
    // The typed price is compared with the current one here. Calling `saveFixedPrice` directly
    // would skip the question for a price such as 0.50 typed by mistake.
    onSubmit: (values) =>
      lowPriceConfirm.confirm(values.price, settings.current_price, () => saveFixedPrice.run(values)),
  });
  // Subscribes to the price field so that the button is enabled as soon as it holds text, and
  // disabled again when it is cleared.
  const price = useWatch({ control: form.control, name: "price" });
  const fieldProps = { form, disabled: !canWrite };
  return (
    <>
      <p className="text-ink-2">
        Hold one price instead of the strategy.{" "}
        {isSentAutomatically
          ? "Automatic repricing sends it within five minutes and ends it on time."
          : "The decision appears under Price history; Submit price sends it. When the time is up, submit the old price too."}
      </p>
      <Form form={form} className="flex flex-wrap items-end gap-3">
        <MoneyField {...fieldProps} name="price" label="Price" className="w-32" />
        <TextField
          {...fieldProps}
          name="until"
          label="Until (your local time)"
          optional
          type="datetime-local"
        />
        {canWrite && (
          <Button
            type="submit"
            loading={saveFixedPrice.pending}
            disabled={!price || saveFixedPrice.pending}
            className="h-field"
          >
            Set fixed price
          </Button>
        )}
      </Form>
      {lowPriceConfirm.dialog}
    </>
  );
}
