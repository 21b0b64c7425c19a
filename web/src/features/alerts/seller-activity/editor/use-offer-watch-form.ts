/*
 * Holds the state of the open alert editor: the edited value, the text not yet added, and the
 * earlier values that the edits are measured against. Changes from the groups go into the value
 * through two merge functions, and dirtiness, errors and blocking are worked out again on each
 * render. Submitting passes the value and the earlier values to the save hook. A failed save adds
 * its value to the earlier ones, so the next attempt also compares with it.
 */
import { useQuery } from "@tanstack/react-query";
import { useEffect, useState } from "react";
import { integrationsQuery } from "#core/api/queries.ts";
import type { OfferWatchSettingsInput } from "#core/api/records/alerts.ts";
import { useDraftGuard } from "#ui/form/draft-recovery.ts";
import { isSame } from "#ui/form/values.ts";
import { useUnsavedChanges } from "#ui/layout/unsaved-changes.ts";
import type { EditorCallbacks } from "../../rule-list/alert-rule-editor-sheet.tsx";
import { useOfferWatchPermissions } from "../use-offer-watch.ts";
import {
  applyAllChanges,
  applyPrefill,
  getFormErrors,
  type OfferWatchFormValue,
  type SellerActivityPrefill,
} from "./form-value.ts";
import { useSaveOfferWatch } from "./use-save-offer-watch.ts";

export interface OfferWatchFormOptions extends EditorCallbacks {
  /** Only used when the form opens. */
  initial: OfferWatchFormValue;
  /**
   * Changes to start with, applied on top of the initial value when the form opens.
   */
  prefill: SellerActivityPrefill;
}

/**
 * Derived from the hook, so whatever it returns is available to the groups.
 */
export type OfferWatchForm = ReturnType<typeof useOfferWatchForm>;

export function useOfferWatchForm({ initial, prefill, onDone, onDirtyChange }: OfferWatchFormOptions) {
  const { canEdit, canConfigure } = useOfferWatchPermissions();
  // To find the user's edits, the current value is compared with these: the initial value, and the value of each failed
  // save, because the service may have stored part of it.
  const [originals, setOriginals] = useState([initial]);
  // The prefill goes into the value but not into the originals, so anything it changes counts as
  // an unsaved edit and gets saved.
  const [value, setValue] = useState(() => applyPrefill(initial, prefill));
  const [isSubmitted, setSubmitted] = useState(false);
  // The text in the two fields that have their own Add button.
  const [pendingText, setPendingText] = useState({ seller: "", products: "" });
  const save = useSaveOfferWatch();
  const { data: integrations } = useQuery({ ...integrationsQuery, retry: false });

  // Text that was typed but never added would be lost on closing, so it counts as unsaved.
  const hasPendingText = Object.values(pendingText).some((text) => text.trim() !== "");
  // One differing original is enough. After a failed save the value equals the newest original but
  // still differs from the first, so the form stays dirty.
  const isDirty = hasPendingText || originals.some((original) => !isSame(original, value));
  useEffect(() => onDirtyChange(isDirty), [onDirtyChange, isDirty]);
  useUnsavedChanges(isDirty, "Seller activity alert");

  // A restored draft isn't put back as it was. Its edits are found by comparison with its own
  // originals and applied to the present initial value, so data that changed in between is kept.
  useDraftGuard("your alert", isDirty ? { originals, value, pendingText } : undefined, (draft) => {
    setOriginals([initial]);
    setValue(applyAllChanges(initial, draft.originals, draft.value));
    setPendingText(draft.pendingText);
  });

  // Failed saves are appended and a restore starts a new list with one value, so the list is never
  // empty and its first entry is the starting value.
  const [valueWhenOpened] = originals;
  // An alert without sellers counts as not created yet.
  const isNew = valueWhenOpened!.sellers.length === 0;
  const errors = getFormErrors(value, pendingText);
  // Compares with false on purpose: while the integrations are loading or unavailable the result
  // is undefined, and Discord isn't reported as missing.
  const isDiscordMissing =
    value.settings.channels.includes("discord") &&
    integrations?.some(({ key, status }) => key === "discord" && status === "connected") === false;
  // Before the first submit attempt this doesn't disable the button, so pressing it can reveal the
  // errors.
  const isBlocked = isDiscordMissing || Object.values(errors).some(Boolean);

  return {
    ...value,
    pendingText,
    setPendingText,
    canEdit,
    canConfigure,
    isNew,
    isDiscordMissing,
    errors: isSubmitted ? errors : undefined,
    isSaving: save.pending,
    isSubmitDisabled: isSubmitted && isBlocked,
    // Receives the latest value, so several changes in a row build on each other. Fields that
    // aren't returned stay as they are.
    change: (getChanges: (current: OfferWatchFormValue) => Partial<OfferWatchFormValue>) =>
      setValue((current) => ({ ...current, ...getChanges(current) })),
    // Settings are nested, so they need a merge of their own. Passing one setting to change would
    // drop the others.
    changeSettings: (changes: Partial<OfferWatchSettingsInput>) =>
      setValue((current) => ({ ...current, settings: { ...current.settings, ...changes } })),
    // Marks the form as submitted before checking anything, so that a blocked attempt still makes
    // the errors visible.
    submit() {
      setSubmitted(true);
      if (isBlocked || !canEdit || save.pending) return;
      save.run(
        { edited: value, originals, canConfigure, isNew },
        { onSuccess: onDone, onError: () => setOriginals([...originals, value]) },
      );
    },
  };
}
