/*
 * Loads the seller activity alert and shows it as an editable form, or explains why it can't be
 * edited yet. The outer component waits for the data and for the Amazon connection, then converts
 * the data into the form's starting value. The inner component creates a single form object with
 * useOfferWatchForm and hands it to each group, so the groups share their values, errors and
 * permissions through it. Submitting goes through that same object, which calls onDone after a
 * successful save.
 */
import type { MonitoredProduct } from "#core/api/records/alerts.ts";
import { Button } from "#ui/controls/button.tsx";
import { TextLink } from "#ui/controls/text-link.tsx";
import { LockedContext } from "#ui/controls/use-disabled.ts";
import { SheetBody, SheetFooter } from "#ui/overlay/sheet.tsx";
import { Callout } from "#ui/status/callout.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { useOfferWatch } from "../use-offer-watch.ts";
import { isManual } from "../vocabulary.ts";
import { toFormValue } from "./form-value.ts";
import { ProductsGroup, SellersGroup } from "./member-groups.tsx";
import { ChannelsGroup, EventsGroup, ScheduleGroup } from "./setting-groups.tsx";
import { type OfferWatchFormOptions, useOfferWatchForm } from "./use-offer-watch-form.ts";

/**
 * The form is a separate component so that its state is first created when the data is there. A
 * later refetch passes a new initial value but doesn't overwrite the user's edits, while the
 * limits and the other products do follow the new data.
 */
export function SellerActivityAlertEditor(props: Omit<OfferWatchFormOptions, "initial">) {
  const { data, isAvailable, error, refetch } = useOfferWatch();
  // Data can arrive while the alert is unavailable, so both are checked. The fallback below then
  // shows the callout with the service's reason.
  if (data && isAvailable) {
    return (
      <SellerActivityAlertForm
        {...props}
        initial={toFormValue(data)}
        maxBudget={data.settings.max_daily_asin_budget}
        maxProducts={data.status.max_asins ?? 0}
        otherProducts={data.products.filter((it) => it.amazon_authorized && !isManual(it))}
      />
    );
  }
  // From here on, present data means the alert is unavailable. The skeleton shows only with
  // neither data nor an error, so a failed first load offers a retry instead of loading forever.
  return (
    <SheetBody>
      {error && <ErrorState dataName="the seller activity alert" error={error} onRetry={refetch} />}
      {!error && !data && <TableSkeleton rows={6} />}
      {data && (
        <Callout role="status">
          <p>
            A seller activity alert checks sellers' offers through your Amazon account. Connect it on the{" "}
            <TextLink href="/integrations">Integrations page</TextLink> first. {data.status.reason}
          </p>
        </Callout>
      )}
    </SheetBody>
  );
}

/**
 * The first three fields go to the groups, and the inherited ones go to the form hook.
 */
interface FormProps extends OfferWatchFormOptions {
  maxBudget: number;
  maxProducts: number;
  otherProducts: MonitoredProduct[];
}

/**
 * The sheet footer has to stay inside the form element, because its primary button saves by
 * submitting the form.
 */
function SellerActivityAlertForm({ maxBudget, maxProducts, otherProducts, ...options }: FormProps) {
  const form = useOfferWatchForm(options);
  return (
    <form
      noValidate
      aria-label="Seller activity alert"
      className="flex flex-1 flex-col"
      onSubmit={(event) => {
        // Stops the browser from sending the form itself and reloading the page. Browser
        // validation is off too, so messages come from the form hook.
        event.preventDefault();
        form.submit();
      }}
    >
      <SheetBody>
        <p className="text-copy text-ink-2">
          Tells you when one of these sellers starts or stops offering one of these products, changes its
          price or fulfillment, or when the number of competing offers moves a lot. It checks the products'
          public offers through your Amazon account.
        </p>
        <LockedContext value={form.isSaving}>
          <SellersGroup form={form} />
          <ProductsGroup form={form} otherProducts={otherProducts} maxProducts={maxProducts} />
          <EventsGroup form={form} />
          <ChannelsGroup form={form} />
          <ScheduleGroup form={form} maxBudget={maxBudget} />
        </LockedContext>
        {form.canEdit && !form.canConfigure && (
          <p className="text-ink-3 text-label">
            Only owners and admins can change the events, thresholds, channels and schedule; you can change
            the sellers and products.
          </p>
        )}
      </SheetBody>
      <SheetFooter>
        <Button type="button" onClick={options.onDone}>
          Cancel
        </Button>
        {form.canEdit && (
          <Button
            type="submit"
            variant="primary"
            loading={form.isSaving}
            disabled={form.isSaving || form.isSubmitDisabled}
          >
            {form.isNew ? "Create alert" : "Save changes"}
          </Button>
        )}
      </SheetFooter>
    </form>
  );
}
