/*
 * Shows the notification settings: the state of the member's email address, the channels by
 * category, the desktop switches and the low-stock threshold. The panel loads the preferences once
 * and hands the same state to the table and the threshold form, so a pending save in one place
 * blocks saving in the others. Switches and selects save as soon as they change, while the
 * threshold is a validated form with its own button. The email bar gets its data from the same
 * query, but sends its test message through a separate write.
 */
import { Send } from "lucide-react";
import { toast } from "sonner";
import { z } from "zod";
import { API_CONFIG } from "#core/api/config.ts";
import { endpoints } from "#core/api/endpoints.ts";
import type { NotificationEmailStatus } from "#core/api/records/notifications.ts";
import { SettingsFrame } from "#features/settings/settings-frame.tsx";
import { SettingsRow, SettingsSection } from "#features/settings/settings-section.tsx";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { Switch } from "#ui/controls/switch.tsx";
import { TextLink } from "#ui/controls/text-link.tsx";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import { FieldNote } from "#ui/form/form-field.tsx";
import { createNumberSchema } from "#ui/form/number-text.ts";
import { useField } from "#ui/form/use-field.ts";
import { useForm } from "#ui/form/use-form.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { useUnsavedChanges } from "#ui/layout/unsaved-changes.ts";
import { Well } from "#ui/page/surface.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { CategoryTable } from "./category-table.tsx";
import { type PreferencesState, useNotificationPreferences } from "./use-notification-preferences.ts";

const MAX_UNITS = 100_000;
/**
 * The form holds the threshold as text, so the schema checks a string, and the submit handler
 * converts it to a number. The maximum is included: "100000" passes, "100001" doesn't.
 */
const THRESHOLD_SCHEMA = z.object({
  units: createNumberSchema(`Whole number from 0 to ${formatInteger(MAX_UNITS)}`, {
    max: MAX_UNITS,
    whole: true,
  }),
});

export const NotificationSettingsPage = () => (
  <SettingsFrame sheet>
    <NotificationPreferencesPanel />
  </SettingsFrame>
);

function NotificationPreferencesPanel() {
  const { query, state } = useNotificationPreferences();
  // Loaded settings take priority over an error, so a failed refetch doesn't replace the page. The
  // error state only appears if there is nothing to show yet, and the skeleton if there is no
  // error either.
  if (!query.data || !state)
    return query.error ? (
      <ErrorState
        dataName="your notification settings"
        error={query.error}
        onRetry={() => void query.refetch()}
      />
    ) : (
      <TableSkeleton rows={6} />
    );

  // The controls below pass only the field they change, because `save` merges it into the full
  // preferences. Turning pop-ups off disables the details switch but leaves its stored value
  // alone.
  const { preferences, isSaving, save } = state;
  return (
    <>
      <EmailStatusBar {...query.data.email} />
      <SettingsSection
        title="What you're notified about"
        description="Choose a channel for each kind of notification. Security notices are always on."
      >
        <CategoryTable categories={query.data.categories} {...state} />
      </SettingsSection>
      <SettingsSection
        title="Desktop and inventory"
        description="Pop-ups from the desktop app, and when to warn you about low stock."
      >
        <SettingsRow
          label="Desktop pop-ups"
          description="Native notifications from the Zanquill desktop app for the categories above."
          htmlFor="desktop-enabled"
        >
          <Switch
            id="desktop-enabled"
            checked={preferences.desktop_enabled}
            disabled={isSaving}
            onCheckedChange={(desktop_enabled) => save({ desktop_enabled })}
          />
        </SettingsRow>
        <SettingsRow
          label="Show details in pop-ups"
          description="Off: pop-ups only say which kind of notification arrived, so nothing sensitive shows on a locked screen."
          htmlFor="desktop-details"
        >
          <Switch
            id="desktop-details"
            checked={preferences.desktop_show_details}
            disabled={!preferences.desktop_enabled || isSaving}
            onCheckedChange={(desktop_show_details) => save({ desktop_show_details })}
          />
        </SettingsRow>
        <LowStockThresholdForm {...state} />
      </SettingsSection>
      <p className="border-rule border-t pt-4 text-ink-3 text-label">
        Settings apply to you in this organization only. Security notices are always emailed. Notifications
        come from {API_CONFIG.notificationSender} and security notices from {API_CONFIG.securitySender}, and
        replies reach our support team. Alerts can also post to a Discord channel: an owner or admin sets its
        webhook under <TextLink href="/integrations#discord">Integrations › Discord</TextLink>.
      </p>
    </>
  );
}

/**
 * Suppression is checked first, so an address that is both verified and suppressed is described as
 * paused.
 */
function describeEmailStatus({ verified, suppressed }: NotificationEmailStatus): string {
  if (suppressed) {
    // Any reason other than "complaint" is worded as a bounce.
    const reason = suppressed === "complaint" ? "reported our email as spam" : "bounced";
    return `Email paused: this address ${reason}. Contact support to resume.`;
  }
  return verified
    ? "Verified. Notifications are sent to this address."
    : "Not verified yet. We can't email you until your sign-in email is verified.";
}

function EmailStatusBar(email: NotificationEmailStatus) {
  // True in just the case where describeEmailStatus says that notifications are sent. Otherwise
  // the status text gets the warning color and the test button is disabled.
  const canSend = email.verified && !email.suppressed;
  const testEmail = useWrite({
    send: () => endpoints.sendTestEmail(),
    // A successful request can still report that nothing was queued, so `queued` picks the kind of
    // toast, and the response's own `detail` is the text in both cases.
    onSuccess: ({ queued, detail }) => (queued ? toast.success(detail) : toast.error(detail)),
    errorMessage: "Couldn't send a test email",
  });
  return (
    <Well className="flex flex-wrap items-center justify-between gap-3">
      <div className="min-w-0">
        <p className="wrap-anywhere font-semibold text-ink text-section">{email.address}</p>
        <p className={`text-label ${canSend ? "text-ink-2" : "font-medium text-warning"}`}>
          {describeEmailStatus(email)}
        </p>
      </div>
      <Button
        type="button"
        variant="quiet"
        size="sm"
        disabled={!canSend || testEmail.pending}
        onClick={() => testEmail.run()}
      >
        <Send aria-hidden="true" />
        Send test email
      </Button>
    </Well>
  );
}

/**
 * The form starts from `savedPreferences` and compares with them, so a threshold that is still
 * being saved doesn't count as saved yet. The Inventory warning uses `preferences` instead, so it
 * follows a channel change in the table at once.
 */
function LowStockThresholdForm({ savedPreferences, preferences, isSaving, save }: PreferencesState) {
  const inventory = preferences.categories?.inventory;
  // Without a stored Inventory entry this is false, which agrees with the table, where such a
  // category has its channels on. The desktop channel needs no check: pop-ups depend on the inbox,
  // so { email: "off", in_app: false, desktop: true } still reaches nobody.
  const isInventoryOff = inventory?.email === "off" && !inventory.in_app;
  const form = useForm({
    unsavedName: "the low-stock threshold",
    recordId: "low stock",
    schema: THRESHOLD_SCHEMA,
    defaults: { units: String(savedPreferences.low_stock_units) },
    validateOn: "always",
    // Checks `isSaving` again, so that a submit that doesn't come from the button can't start a
    // second save. The schema has accepted the text by now, so Number gets a whole number.
    onSubmit: ({ units }) => !isSaving && save({ low_stock_units: Number(units) }),
  });
  // The other settings on the page save at once, so this is the only field that can hold a value
  // the member typed but hasn't saved.
  useUnsavedChanges(form.isDirty, "Notification settings");
  const { value, onChange, fieldProps, controlProps } = useField({
    form,
    name: "units",
    label: "Low-stock threshold",
  });
  return (
    <SettingsRow
      label={fieldProps.label}
      description={`Alert me when fulfillable units drop to this or below.${isInventoryOff ? " You won't be alerted, because Inventory is off above." : ""}`}
      htmlFor={controlProps.id}
    >
      <Form form={form} className="flex flex-wrap items-center gap-2">
        <Input
          {...controlProps}
          inputMode="numeric"
          autoComplete="off"
          className="w-28"
          value={value}
          onChange={onChange}
        />
        <SubmitButton
          form={form}
          variant="quiet"
          size="sm"
          disabled={
            value === String(savedPreferences.low_stock_units) || isSaving || Boolean(fieldProps.error)
          }
        >
          Save
        </SubmitButton>
        <FieldNote id={controlProps["aria-describedby"]} error={fieldProps.error} />
      </Form>
    </SettingsRow>
  );
}
