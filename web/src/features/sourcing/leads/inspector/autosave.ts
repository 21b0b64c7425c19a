/**
 * Keeps one lead's form and the service in step. A field that was edited is the person's until the service has it;
 * every other field follows the service. So a save never carries a value that nobody typed.
 */
import { isAbort, isApiError } from "#core/api/api-error.ts";
import type { LeadChanges, PlaneLead } from "#core/api/records/sourcing.ts";
import { ASK_AGAIN_MS, mayPass } from "#core/session/recovery.ts";
import type { Unsent } from "#core/session/unsent.ts";
import { copyOf } from "#ui/form/values.ts";
import { hasTag } from "../../tags/tag-names.ts";
import { leadKey } from "../lead.ts";
import { dropEdits, keptUnder, leadInForm, overtakenNotes, storeEdits } from "./kept-edits.ts";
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

export type AutosaveState = "idle" | "saving" | "saved" | "invalid" | "overtaken" | "deleted" | "error";

/** The failure of a request for a lead that has been deleted. */
export const isGone = (error: unknown) => isApiError(error) && error.kind === "not_found";

interface Surroundings {
  /** The newest record of the lead that the page has. */
  baseline(): PlaneLead;
  values(): LeadFormValues;
  /** Writes a field without that being an edit. */
  show(name: LeadField, values: LeadFormValues): void;
  /** Brings the newest record. Rejects and answers false as `save` does. */
  read(): Promise<PlaneLead | false>;
  /** Rejects once the failure has been told, and answers false in a workspace that was left. */
  save(patch: LeadChanges): Promise<PlaneLead | false>;
  unsent: Unsent | null;
  onState(state: AutosaveState): void;
}

export function createAutosave({ baseline, values, show, read, save, unsent, onState }: Surroundings) {
  /** The fields that the service may not have yet, each with the number of its latest edit. */
  const unsaved = new Map<LeadField, number>();
  /** The tags that those edits added or removed. All others may come and go elsewhere meanwhile. */
  const editedTags: string[] = [];
  /** Until then nobody is taken to have changed the lead since the last answer. */
  let freshUntil = 0;
  let isReading = false;
  let shownTags = leadFormDefaults(baseline()).tags;
  let edits = 0;
  let flushes = 0;
  let state: AutosaveState = "idle";
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isOpen = false;

  function setState(next: AutosaveState) {
    state = next;
    onState(next);
  }

  const isOvertaken = (name: LeadField) =>
    name === "notes" && overtakenNotes(unsent, baseline()) !== undefined;

  function edited(name: LeadField) {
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
  }

  /** The tags as the lead has them by now, with this form's edits. */
  const onto = (lead: PlaneLead, typed: LeadFormValues, edited: string[]) => ({
    ...typed,
    tags: withTagEdits(leadFormDefaults(lead).tags, typed.tags, edited),
  });

  function flush(): Promise<void> {
    cancel();
    if (state === "deleted") return Promise.resolve();
    const copy = { values: copyOf(values()), fields: new Map(unsaved), tags: [...editedTags] };
    const turn = ++flushes;
    const kept = onto(baseline(), copy.values, copy.tags);
    const { invalid: unfit } = checkLeadPatch(kept, [...unsaved.keys()]);
    const valid = [...unsaved.keys()].filter((name) => !unfit.includes(name));
    if (unsent) storeEdits(unsent, baseline(), kept, valid);
    const drop = () => {
      const { notes, ...others } = kept;
      if (unsent) dropEdits(unsent, baseline(), isOvertaken("notes") ? others : kept);
    };

    return queueLeadTask(leadKey(baseline()), async (isEarly) => {
      // Side by side, an older copy could arrive last.
      if (isEarly && turn !== flushes) return;
      const check = () => {
        const lead = baseline();
        const typed = onto(lead, copy.values, copy.tags);
        const fields = [...copy.fields.keys()].filter((name) => unsaved.has(name) && !isOvertaken(name));
        // While a save is unanswered, what the service holds isn't known.
        return checkLeadPatch(typed, isEarly ? fields : differingFields(lead, typed, fields));
      };
      let { patch, invalid } = check();
      if (!isEmpty(patch)) {
        setState("saving");
        try {
          if (!isEarly && Date.now() > freshUntil) {
            isReading = true;
            if (!(await read().finally(() => (isReading = false)))) return;
            ({ patch, invalid } = check());
          }
          if (!isEmpty(patch) && !(await save(patch))) return;
          freshUntil = Date.now() + ASK_AGAIN_MS;
        } catch (error) {
          freshUntil = 0;
          if (isAbort(error)) return;
          if (!mayPass(error)) drop();
          else if (isOpen) timer ??= setTimeout(flush, ASK_AGAIN_MS);
          return setState(isGone(error) ? "deleted" : "error");
        }
      }
      // The save before an early one may still arrive after it, so the lead is looked at once more.
      if (!isEarly) drop();
      for (const [name, edit] of copy.fields)
        if (unsaved.get(name) === edit && !invalid.includes(name) && !isOvertaken(name)) unsaved.delete(name);
      if (!unsaved.has("tags")) editedTags.length = 0;
      follow();
      if (invalid.length > 0) setState("invalid");
      else if (isOvertaken("notes")) setState("overtaken");
      else if (state !== "idle") setState("saved");
    });
  }

  /** A save that failed gets another try. */
  function flushPending() {
    if (timer !== undefined || state === "error" || isReading) void flush();
  }

  /** Kept again, they count as written over what the lead says now. */
  function dropKeptNotes() {
    const kept = keptUnder(unsent, leadKey(baseline()));
    if (unsent && kept) dropEdits(unsent, kept, { notes: kept.typed.notes });
  }

  return {
    edited,
    follow,
    flush,
    flushPending,
    isAllSaved: () => unsaved.size === 0,
    /** Saves the person's notes over those that somebody else has written meanwhile. */
    keepNotes() {
      dropKeptNotes();
      void flush();
    },
    /** Gives the person's notes up for those. */
    takeNotes() {
      dropKeptNotes();
      unsaved.delete("notes");
      follow();
      void flush();
    },
    /** For as long as the form is in sight. What it leaves unsaved is sent by `sendKeptEdits`. */
    open() {
      isOpen = true;
      leadInForm.set(leadKey(baseline()));
      return () => {
        isOpen = false;
        leadInForm.set(null);
        flushPending();
      };
    },
    /** For a lead that is gone. */
    forget() {
      cancel();
      unsaved.clear();
    },
  };
}

const isEmpty = (patch: LeadChanges) => Object.keys(patch).length === 0;

/** The stored tags, with the edited ones as the form has them. */
const withTagEdits = (stored: string[], typed: string[], edited: string[]) => [
  ...stored.filter((tag) => !hasTag(edited, tag) || hasTag(typed, tag)),
  ...typed.filter((tag) => hasTag(edited, tag) && !hasTag(stored, tag)),
];
