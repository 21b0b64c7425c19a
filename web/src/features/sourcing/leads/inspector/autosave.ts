/**
 * Keeps one lead's form and the service in step. A field that was edited is the person's until the service has it;
 * every other field follows the service. So a save never carries a value that nobody typed.
 */
import { isAbort } from "#core/api/api-error.ts";
import type { LeadChanges, PlaneLead } from "#core/api/records/sourcing.ts";
import { beforeLeaving } from "#core/session/leaving.ts";
import { ASK_AGAIN_MS, isOutage } from "#core/session/recovery.ts";
import { createStore } from "#core/session/store.ts";
import { copyOf } from "#ui/form/values.ts";
import { hasTag } from "../../tags/tag-names.ts";
import { leadKey } from "../lead.ts";
import {
  checkLeadPatch,
  differingFields,
  LEAD_FIELDS,
  type LeadField,
  type LeadFormValues,
  leadFormDefaults,
} from "./lead-form-values.ts";
import { queueLeadTask } from "./lead-queue.ts";

const AUTOSAVE_WAIT_MS = 400;

export type AutosaveState = "idle" | "saving" | "saved" | "invalid" | "error";

interface Surroundings {
  /** The newest record of the lead that the page has. */
  baseline(): PlaneLead;
  values(): LeadFormValues;
  /** Writes a field without that being an edit. */
  show(name: LeadField, values: LeadFormValues): void;
  /** Rejects once the failure has been told. */
  save(patch: LeadChanges): Promise<unknown>;
  onState(state: AutosaveState): void;
}

/** By lead and field, how the form that edited it last lets go of it. One out of sight may still be trying to save. */
const lastEditors = createStore<Record<string, () => void>>({});

export function createAutosave({ baseline, values, show, save, onState }: Surroundings) {
  /** The fields that the service may not have yet, each with the number of its latest edit. */
  const unsaved = new Map<LeadField, number>();
  /** The tags that those edits added or removed. All others may come and go elsewhere meanwhile. */
  const editedTags: string[] = [];
  let shownTags = values().tags;
  let edits = 0;
  let flushes = 0;
  let state: AutosaveState = "idle";
  let timer: ReturnType<typeof setTimeout> | undefined;
  let stopGuarding: (() => void) | undefined;

  function setState(next: AutosaveState) {
    state = next;
    onState(next);
  }

  function edited(name: LeadField) {
    const key = `${leadKey(baseline())} ${name}`;
    lastEditors.get()[key]?.();
    lastEditors.set({ ...lastEditors.get(), [key]: () => unsaved.delete(name) });
    unsaved.set(name, ++edits);
    const { tags } = values();
    editedTags.push(...[...tags, ...shownTags].filter((tag) => hasTag(tags, tag) !== hasTag(shownTags, tag)));
    shownTags = tags;
    clearTimeout(timer);
    timer = setTimeout(flush, AUTOSAVE_WAIT_MS);
  }

  function follow() {
    const lead = baseline();
    const untouched = LEAD_FIELDS.filter((name) => !unsaved.has(name));
    for (const name of differingFields(lead, values(), untouched)) show(name, leadFormDefaults(lead));
    shownTags = values().tags;
  }

  function cancel() {
    clearTimeout(timer);
    timer = undefined;
    stopGuarding?.();
  }

  /** The form may be out of sight by then, and the window may close before the wait is over. */
  function tryAgainLater() {
    timer ??= setTimeout(flush, ASK_AGAIN_MS);
    stopGuarding = beforeLeaving(flush);
  }

  function flush(): Promise<void> {
    cancel();
    const copy = { values: copyOf(values()), fields: new Map(unsaved), tags: [...editedTags] };
    const turn = ++flushes;
    return queueLeadTask(leadKey(baseline()), async (isEarly) => {
      // Side by side, an older copy could arrive last.
      if (isEarly && turn !== flushes) return;
      const lead = baseline();
      const typed = {
        ...copy.values,
        tags: withTagEdits(leadFormDefaults(lead).tags, copy.values.tags, copy.tags),
      };
      const fields = [...copy.fields.keys()].filter((name) => unsaved.has(name));
      // While a save is unanswered, what the service holds isn't known.
      const { patch, invalid } = checkLeadPatch(
        typed,
        isEarly ? fields : differingFields(lead, typed, fields),
      );
      if (Object.keys(patch).length > 0) {
        setState("saving");
        try {
          await save(patch);
        } catch (error) {
          if (isOutage(error) && !isAbort(error)) tryAgainLater();
          return setState("error");
        }
      }
      for (const [name, edit] of copy.fields)
        if (unsaved.get(name) === edit && !invalid.includes(name)) unsaved.delete(name);
      if (!unsaved.has("tags")) editedTags.length = 0;
      follow();
      if (invalid.length > 0) setState("invalid");
      else if (state !== "idle") setState("saved");
    });
  }

  return {
    edited,
    follow,
    flush,
    /** For when the form goes out of sight. A save that failed gets another try. */
    flushPending() {
      if (timer !== undefined || state === "error") void flush();
    },
    /** For a lead that is gone. */
    forget() {
      cancel();
      unsaved.clear();
    },
  };
}

/** The stored tags, with the edited ones as the form has them. */
const withTagEdits = (stored: string[], typed: string[], edited: string[]) => [
  ...stored.filter((tag) => !hasTag(edited, tag) || hasTag(typed, tag)),
  ...typed.filter((tag) => hasTag(edited, tag) && !hasTag(stored, tag)),
];
