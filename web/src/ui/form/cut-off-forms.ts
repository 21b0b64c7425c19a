/** What stood in forms when the session ended under them. It waits in memory for the same person to come back. */
import { sessionStore, wasSessionCutOff, workspaceInUse } from "#core/session/session-store.ts";
import { createStore } from "#core/session/store.ts";
import { copyOf, isSame } from "./values.ts";

interface CutOffForm {
  place: string;
  workspaceId: string | null;
  /** They tell the form from the page's others. */
  defaults: unknown;
  values: unknown;
}

const forms = createStore<readonly CutOffForm[]>([]);

/** Person and page. The workspace may be known only later. */
export const placeOfForm = () => JSON.stringify([sessionStore.get().host?.email, location.pathname]);

/** For a form that goes away. */
export function keepIfCutOff<Values>(place: string, defaults: Values, values: Values): void {
  if (!wasSessionCutOff() || isSame(defaults, values)) return;
  const { workspaceId, given } = sessionStore.get();
  const left = workspaceId ?? given?.workspaceId ?? null;
  forms.set([...forms.get(), { place, workspaceId: left, defaults, values: copyOf(values) }]);
}

/** Gives the values back, once. */
export function takeCutOff<Values>(place: string, defaults: Values): Values | undefined;
export function takeCutOff(place: string, defaults: unknown): unknown {
  const form = forms
    .get()
    .find((it) => it.place === place && it.workspaceId === workspaceInUse() && isSame(it.defaults, defaults));
  if (form) forms.set(forms.get().filter((it) => it !== form));
  return form?.values;
}
