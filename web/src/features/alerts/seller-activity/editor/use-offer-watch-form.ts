import { useQuery } from "@tanstack/react-query";
import { useEffect, useState } from "react";
import { integrationsQuery } from "#core/api/queries.ts";
import type { OfferWatchChoices } from "#core/api/records/alerts.ts";
import { useTypedWork } from "#ui/form/cut-off-work.ts";
import { isSame } from "#ui/form/values.ts";
import { useUnsavedChanges } from "#ui/layout/unsaved-changes.ts";
import type { EditorWiring } from "../../rule-list/alert-rule-editor-sheet.tsx";
import { useOfferWatchRights } from "../use-offer-watch.ts";
import {
  type OfferWatchFormValue,
  problemsOf,
  type SellerActivityPrefill,
  withAllChanges,
  withPrefill,
} from "./form-value.ts";
import { useSaveOfferWatch } from "./use-save-offer-watch.ts";

export interface OfferWatchFormOptions extends EditorWiring {
  /** Only used when the form opens. */
  initial: OfferWatchFormValue;
  prefill: SellerActivityPrefill;
}

export type OfferWatchForm = ReturnType<typeof useOfferWatchForm>;

export function useOfferWatchForm({ initial, prefill, onDone, onDirtyChange }: OfferWatchFormOptions) {
  const { canEdit, canConfigure } = useOfferWatchRights();
  // To find the user's edits, the current value is compared with these: the initial value, and the value of each failed
  // save, because the service may have stored part of it.
  const [bases, setBases] = useState([initial]);
  const [value, setValue] = useState(() => withPrefill(initial, prefill));
  const [submitted, setSubmitted] = useState(false);
  // The text in the two fields that have their own Add button.
  const [typed, setTyped] = useState({ seller: "", products: "" });
  const save = useSaveOfferWatch();
  const { data: integrations } = useQuery({ ...integrationsQuery, retry: false });

  const hasTyped = Object.values(typed).some((text) => text.trim() !== "");
  const isDirty = hasTyped || bases.some((base) => !isSame(base, value));
  useEffect(() => onDirtyChange(isDirty), [onDirtyChange, isDirty]);
  useUnsavedChanges(isDirty, "Seller activity alert");

  useTypedWork("your alert", isDirty ? { bases, value, typed } : undefined, (left) => {
    setBases([initial]);
    setValue(withAllChanges(initial, left.bases, left.value));
    setTyped(left.typed);
  });

  const creating = bases[0]!.sellers.length === 0;
  const problems = problemsOf(value, typed);
  const discordMissing =
    value.settings.channels.includes("discord") &&
    integrations?.some(({ key, status }) => key === "discord" && status === "connected") === false;
  const isBlocked = discordMissing || Object.values(problems).some(Boolean);

  return {
    ...value,
    typed,
    setTyped,
    canEdit,
    canConfigure,
    creating,
    discordMissing,
    problems: submitted ? problems : undefined,
    saving: save.pending,
    blocked: submitted && isBlocked,
    change: (changes: (now: OfferWatchFormValue) => Partial<OfferWatchFormValue>) =>
      setValue((now) => ({ ...now, ...changes(now) })),
    configure: (changes: Partial<OfferWatchChoices>) =>
      setValue((now) => ({ ...now, settings: { ...now.settings, ...changes } })),
    submit() {
      setSubmitted(true);
      if (isBlocked || !canEdit || save.pending) return;
      save.run(
        { edited: value, bases, canConfigure, creating },
        { onSuccess: onDone, onError: () => setBases([...bases, value]) },
      );
    },
  };
}
