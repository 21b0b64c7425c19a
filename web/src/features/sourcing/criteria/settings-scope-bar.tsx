import { useState } from "react";
import { after, endpoints, qk } from "#core/api/endpoints.ts";
import type { SettingsScope } from "#core/api/records/sourcing.ts";
import { Button } from "#ui/controls/button.tsx";
import { SegmentedFilter } from "#ui/filter/segmented-filter.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { DiscardDialog } from "#ui/overlay/discard-dialog.tsx";

const SCOPES = [
  { value: "personal", label: "My settings" },
  { value: "workspace", label: "Workspace defaults" },
] as const;

const SWITCH_DISCARDS = {
  workspace: "Switching to the workspace defaults discards the changes you haven't saved to your settings.",
  personal: "Switching to your settings discards the changes you haven't saved to the workspace defaults.",
};

interface SettingsScopeBarProps {
  scope: SettingsScope;
  solo: boolean;
  /** Whether the user has a personal copy of the settings. */
  personal: boolean;
  canEditWorkspace: boolean;
  isDirty: boolean;
  onScope: (scope: SettingsScope) => void;
  onReset: () => void;
}

function sentenceOf({ solo, scope, personal }: SettingsScopeBarProps): string {
  if (solo)
    return "You have your own copy of these settings; the workspace defaults are used by scheduled jobs.";
  if (scope === "workspace")
    return "Workspace defaults: for members without their own settings, and scheduled jobs.";
  return personal
    ? "Your own settings. Other members aren't affected."
    : "You're on the workspace defaults. Saving makes your own copy.";
}

/** Says whose settings are shown, and asks before a switch or a reset discards unsaved changes. */
export function SettingsScopeBar(props: SettingsScopeBarProps) {
  const { scope, solo, personal, canEditWorkspace, isDirty, onScope, onReset } = props;
  const [asking, setAsking] = useState<"switch" | "reset" | null>(null);
  const other = scope === "personal" ? "workspace" : "personal";
  const reset = useWrite({
    send: () => endpoints.resetSourcingSettings(),
    stores: qk.settings,
    refreshes: after.criteria,
    says: "You're back on the workspace defaults.",
    onSuccess: onReset,
  });
  const actions = { switch: () => onScope(other), reset: () => reset.run() };
  const request = (action: keyof typeof actions) => (isDirty ? setAsking(action) : actions[action]());
  const question = (action: keyof typeof actions) => ({
    open: asking === action,
    onCancel: () => setAsking(null),
    onConfirm() {
      setAsking(null);
      actions[action]();
    },
  });
  if (solo && !personal) return null;

  return (
    <div className="flex flex-wrap items-center gap-x-3 gap-y-2 border-rule border-b pb-5">
      <p className="min-w-52 flex-1 text-copy text-ink-2">{sentenceOf(props)}</p>
      {scope === "personal" && personal && (
        <Button type="button" size="sm" disabled={reset.pending} onClick={() => request("reset")}>
          {reset.pending ? "Resetting…" : "Reset to workspace defaults"}
        </Button>
      )}
      {canEditWorkspace && !solo && (
        <SegmentedFilter
          label="Whose settings"
          items={SCOPES}
          value={scope}
          onChange={(chosen) => chosen !== scope && request("switch")}
        />
      )}
      <DiscardDialog
        {...question("switch")}
        title="Discard your unsaved changes?"
        description={SWITCH_DISCARDS[other]}
        confirmLabel="Discard and switch"
      />
      <DiscardDialog
        {...question("reset")}
        title="Reset to the workspace defaults?"
        description="Your own settings, and the changes you haven't saved, are replaced by the workspace defaults."
        confirmLabel="Reset"
      />
    </div>
  );
}
