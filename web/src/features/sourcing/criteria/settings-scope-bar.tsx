/*
 * Lets the user switch between personal settings and workspace defaults, or go back to the
 * defaults for good. The scope belongs to the parent: it arrives as a prop, and a change is
 * reported through `onScopeChange`. A reset is sent to the service first, and the parent hears of
 * it through `onReset` once it succeeds. The bar itself remembers which of the two actions waits
 * for confirmation, and that value opens the matching dialog.
 */
import { useState } from "react";
import { affectedBy, endpoints, qk } from "#core/api/endpoints.ts";
import type { SettingsScope } from "#core/api/records/sourcing.ts";
import { Button } from "#ui/controls/button.tsx";
import { SegmentedFilter } from "#ui/filter/segmented-filter.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { DiscardDialog } from "#ui/overlay/discard-dialog.tsx";

const SCOPES = [
  { value: "personal", label: "My settings" },
  { value: "workspace", label: "Workspace defaults" },
] as const;

/**
 * Keyed by the scope that the user switches to, so each text names the changes of the other scope,
 * which would be lost.
 */
const SWITCH_WARNINGS = {
  workspace: "Switching to the workspace defaults discards the changes you haven't saved to your settings.",
  personal: "Switching to your settings discards the changes you haven't saved to the workspace defaults.",
};

interface SettingsScopeBarProps {
  scope: SettingsScope;
  isSolo: boolean;
  /** Whether the user has a personal copy of the settings. */
  hasPersonalCopy: boolean;
  canEditWorkspace: boolean;
  isDirty: boolean;
  onScopeChange: (scope: SettingsScope) => void;
  onReset: () => void;
}

/**
 * The solo text can rely on a personal copy, because the bar renders nothing for a solo user
 * without one.
 */
function describeScope({ isSolo, scope, hasPersonalCopy }: SettingsScopeBarProps): string {
  if (isSolo)
    return "You have your own copy of these settings; the workspace defaults are used by scheduled jobs.";
  if (scope === "workspace")
    return "Workspace defaults: for members without their own settings, and scheduled jobs.";
  return hasPersonalCopy
    ? "Your own settings. Other members aren't affected."
    : "You're on the workspace defaults. Saving makes your own copy.";
}

/** Says whose settings are shown. Asks before a reset, and before a switch discards unsaved changes. */
export function SettingsScopeBar(props: SettingsScopeBarProps) {
  const { scope, isSolo, hasPersonalCopy, canEditWorkspace, isDirty, onScopeChange, onReset } = props;
  const [actionToConfirm, setActionToConfirm] = useState<"switch" | "reset" | null>(null);
  // With just two scopes, a switch that waits for confirmation needs no stored target: it goes to
  // the other one.
  const otherScope = scope === "personal" ? "workspace" : "personal";
  // A form with unsaved edits ignores newly loaded settings, so updating the query isn't enough
  // after a reset. `onReset` makes the parent mount a fresh editor.
  const reset = useWrite({
    send: () => endpoints.resetSourcingSettings(),
    updatesQuery: qk.settings,
    invalidates: affectedBy.criteria,
    successMessage: "You're back on the workspace defaults.",
    onSuccess: onReset,
  });
  const actions = { switch: () => onScopeChange(otherScope), reset: () => reset.run() };
  function changeScope(newScope: SettingsScope) {
    if (newScope === scope) return;
    // Until the user confirms, the filter keeps showing the old scope, because its value is still
    // the `scope` prop.
    if (isDirty) setActionToConfirm("switch");
    else onScopeChange(newScope);
  }
  // Both dialogs read the same state, so at most one is open. Confirming clears the state before
  // the action runs, so the dialog closes at once and the reset button shows the progress.
  const getDialogProps = (action: keyof typeof actions) => ({
    open: actionToConfirm === action,
    onCancel: () => setActionToConfirm(null),
    onConfirm() {
      setActionToConfirm(null);
      actions[action]();
    },
  });
  // A solo user without a copy has nothing to reset and no scope to choose. This return has to
  // stay below the hooks, which must run on every render.
  if (isSolo && !hasPersonalCopy) return null;

  return (
    <div className="flex flex-wrap items-center gap-x-3 gap-y-2 border-rule border-b pb-5">
      <p className="min-w-52 flex-1 text-copy text-ink-2">{describeScope(props)}</p>
      {scope === "personal" && hasPersonalCopy && (
        <Button type="button" size="sm" disabled={reset.pending} onClick={() => setActionToConfirm("reset")}>
          {reset.pending ? "Resetting…" : "Reset to workspace defaults"}
        </Button>
      )}
      {canEditWorkspace && !isSolo && (
        <SegmentedFilter label="Whose settings" items={SCOPES} value={scope} onChange={changeScope} />
      )}
      <DiscardDialog
        {...getDialogProps("switch")}
        title="Discard your unsaved changes?"
        description={SWITCH_WARNINGS[otherScope]}
        confirmLabel="Discard and switch"
      />
      <DiscardDialog
        {...getDialogProps("reset")}
        title="Reset to the workspace defaults?"
        description="This replaces all of your own settings under Targets & costs and Google Sheets export, including any changes you haven't saved."
        confirmLabel="Reset"
      />
    </div>
  );
}
