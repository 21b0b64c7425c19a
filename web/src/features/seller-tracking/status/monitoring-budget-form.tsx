/*
 * Lets an owner or admin change the workspace's daily token budget for storefront checks. The
 * field shows the saved setting until the user types. From then on the typed text is kept in local
 * state, watched by the draft guard and sent on submit. A successful save drops that text, so the
 * field follows the settings again.
 */
import { type FormEvent, useState } from "react";
import { toast } from "sonner";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { StorefrontSettings } from "#core/api/records/seller-tracking.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { useDraftGuard } from "#ui/form/draft-recovery.ts";
import { FieldNote, FormField } from "#ui/form/form-field.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";

export function MonitoringBudgetForm({
  settings,
  canEdit,
}: {
  settings: StorefrontSettings;
  canEdit: boolean;
}) {
  const savedText = String(settings.storefront_daily_tokens);
  const maxTokens = settings.max_storefront_daily_tokens;
  // Undefined means that nothing is typed. An emptied field is "", which ?? keeps, so clearing the
  // field doesn't bring the saved number back.
  const [typedText, setTypedText] = useState<string>();
  const text = typedText ?? savedText;

  const save = useWrite({
    send: (sentText: string) =>
      endpoints.putStorefrontSettings({ storefront_daily_tokens: Number(sentText) }),
    updatesQuery: qk.storefrontSettings,
    invalidates: [qk.competitorsAll],
    errorMessage: "Couldn't save",
    onSuccess({ clamped, storefront_daily_tokens }, sentText) {
      // The user can keep typing while the request runs. If 500 was sent and the field now says
      // 600, the 600 stays as an unsaved draft.
      setTypedText((current) => (current === sentText ? undefined : current));
      if (!clamped) toast.success("Monitoring budget saved");
      else
        toast.warning(
          `Saved as ${formatInteger(storefront_daily_tokens)} tokens a day: the most this workspace can use.`,
        );
    },
  });
  // Text that equals the saved value is no draft, for example when the user types the old number
  // again.
  useDraftGuard("the monitoring budget", text === savedText ? undefined : text, setTypedText);
  const canSave = text !== savedText && !save.pending;

  function submit(event: FormEvent) {
    event.preventDefault();
    // Repeats the button's condition, so that no submit event can resend the saved value or start
    // a second save.
    if (canSave) save.run(text);
  }

  return (
    <form onSubmit={submit}>
      <FormField label="Daily storefront monitoring budget (Keepa tokens)" htmlFor="sf-budget">
        <div className="flex items-center gap-2">
          <Input
            id="sf-budget"
            type="number"
            min={0}
            max={maxTokens}
            aria-describedby="sf-budget-cap"
            className="w-36"
            disabled={!canEdit}
            value={text}
            onChange={(event) => setTypedText(event.target.value)}
          />
          {canEdit && (
            <Button type="submit" loading={save.pending} disabled={!canSave}>
              Save budget
            </Button>
          )}
        </div>
        <FieldNote
          id="sf-budget-cap"
          hint={`Up to ${formatInteger(maxTokens)} tokens a day for this workspace.`}
        />
      </FormField>
    </form>
  );
}
