/** What stood in forms when the session ended under them. It waits in memory for the same person to come back. */
import { sessionStore, wasSessionCutOff } from "#core/session/session-store.ts";
import { createStore } from "#core/session/store.ts";
import { copyOf, isSame } from "./values.ts";

interface CutOffForm {
  place: string;
  /** They tell the form from the page's others. */
  defaults: unknown;
  values: unknown;
}

const forms = createStore<readonly CutOffForm[]>([]);

/** Person, workspace and page. */
export function placeOfForm(): string {
  const { host, workspaceId } = sessionStore.get();
  return JSON.stringify([host?.email, workspaceId, location.pathname]);
}

/** For a form that goes away. */
export function keepIfCutOff<Values>(place: string, defaults: Values, values: Values): void {
  if (wasSessionCutOff() && !isSame(defaults, values))
    forms.set([...forms.get(), { place, defaults, values: copyOf(values) }]);
}

/** Gives the values back, once. */
export function takeCutOff<Values>(place: string, defaults: Values): Values | undefined;
export function takeCutOff(place: string, defaults: unknown): unknown {
  const form = forms.get().find((it) => it.place === place && isSame(it.defaults, defaults));
  if (form) forms.set(forms.get().filter((it) => it !== form));
  return form?.values;
}
