/*
 * Runs a small form through `useForm` to check how edits, new defaults, saves and errors affect
 * each other. `renderForm` mounts it with a `send` that stays pending until the test settles
 * `answer`, so a test can type or change the defaults in the middle of a save. Most checks compare
 * one line of text from `describeForm`, which holds all field values and whether the form is
 * dirty. Errors are counted separately as alerts in the form and as toasts.
 */
import { QueryClientProvider } from "@tanstack/react-query";
import { act, fireEvent, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { toast } from "sonner";
import { expect, test, vi } from "vitest";
import { z } from "zod";
import { toApiError } from "#core/api/api-error.ts";
import { createQueryClient } from "#core/session/query-client.ts";
import { FieldRows } from "./field-rows.tsx";
import { Form, SubmitButton } from "./form.tsx";
import { TextField } from "./text-fields.tsx";
import { useForm } from "./use-form.ts";

/**
 * No control is rendered for `unseen`, so its errors have no field to appear at. The refinement
 * spans two fields but reports on `name`, so an edit of the city can fix an error shown at the
 * name.
 */
const schema = z
  .object({
    name: z.string().trim().min(1, "Enter a name"),
    address: z.object({ city: z.string(), street: z.string() }),
    unseen: z.string().min(1, "Something else is missing"),
    rows: z.array(z.object({ text: z.string() })),
  })
  .refine(({ name, address }) => name !== address.city, { path: ["name"], message: "Not the city" });
type Values = z.output<typeof schema>;

const createRows = (...texts: string[]) => texts.map((text) => ({ text }));
const INITIAL_VALUES: Values = {
  name: "Ada",
  address: { city: "Bath", street: "High" },
  unseen: "x",
  rows: createRows("a", "b"),
};

interface SampleProps {
  defaults: Values;
  send: (values: Values) => Promise<Values>;
  /**
   * Passing this makes it a form that closes after saving, which is locked while the save runs.
   */
  closeView?: () => void;
}

function SampleForm({ defaults, send, closeView }: SampleProps) {
  const form = useForm({
    schema,
    defaults,
    unsavedName: false,
    send,
    // The response already has the shape of the form's values, so it is used as it is.
    toSavedValues: (stored) => stored,
    closeView,
  });
  return (
    <Form form={form}>
      <TextField form={form} name="name" label="Name" />
      <TextField form={form} name="address.city" label="City" disabled={defaults.name === "Fixed"} />
      <TextField form={form} name="address.street" label="Street" />
      <FieldRows form={form} name="rows" rowName="row" newRow={{ text: "" }}>
        {(row) => <TextField form={form} name={`rows.${row}.text`} label={`Row ${row + 1}`} />}
      </FieldRows>
      <output>{form.isDirty ? "unsaved" : "clean"}</output>
      <button type="button" onClick={form.discard}>
        Discard
      </button>
      <SubmitButton form={form}>Save</SubmitButton>
    </Form>
  );
}

function renderForm({ start = INITIAL_VALUES, closeView }: Partial<SampleProps> & { start?: Values } = {}) {
  // All calls of `send` share this promise, so a second save after a rejection is rejected at once
  // too.
  const answer = Promise.withResolvers<Values>();
  const send = vi.fn((_: Values) => answer.promise);
  // Spying again on the same method returns the existing spy, so calls from earlier tests are
  // cleared.
  const toasts = vi.spyOn(toast, "error").mockClear();
  const cache = createQueryClient();
  const createView = (defaults: Values) => (
    <QueryClientProvider client={cache}>
      <SampleForm defaults={defaults} send={send} closeView={closeView} />
    </QueryClientProvider>
  );
  const { rerender } = render(createView(start));
  return {
    send,
    answer,
    getToasts: () => toasts.mock.calls.map(([message]) => message),
    // Changes apply to `INITIAL_VALUES`, not to the previous defaults, so they don't add up over
    // several calls.
    setDefaults: (changes: Partial<Values>) =>
      act(async () => rerender(createView({ ...INITIAL_VALUES, ...changes }))),
  };
}

const getField = (name: string) => screen.getByRole("textbox", { name });
/**
 * Replaces the whole value in one event and doesn't move the focus. Tests that depend on focus or
 * single keys use `userEvent` instead.
 */
const type = (name: string, value: string) =>
  act(async () => void fireEvent.change(getField(name), { target: { value } }));
const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));
/**
 * The array turns into text joined by commas, and the `output` element has the role "status". The
 * initial form gives "Ada,Bath,High,a,b clean".
 */
const describeForm = () =>
  `${screen.getAllByRole<HTMLInputElement>("textbox").map(({ value }) => value)} ${screen.getByRole("status").textContent}`;
/**
 * The server's paths start with "body", so `createError("rows", 1, "text")` is about the text of
 * the second row.
 */
const createError = (...loc: (string | number)[]) =>
  toApiError(422, { detail: [{ loc: ["body", ...loc], msg: "No" }] });
const getAlerts = () => screen.queryAllByRole("alert").map(({ textContent }) => textContent);

test("new defaults update the fields that weren't edited, and Discard returns to them", async () => {
  const { setDefaults } = renderForm();
  await setDefaults({ name: "Bo", rows: createRows("x", "a", "b") });
  expect(describeForm()).toBe("Bo,Bath,High,x,a,b clean");

  await type("City", "York");
  // Turns x,a,b into a,b, so "Row 2" in the next step is the former third row.
  await press("Remove row 1");
  await type("Row 2", "mine");
  await setDefaults({
    name: "Cy",
    address: { city: "Hull", street: "Low" },
    rows: createRows("p", "q", "r"),
  });
  // The name and street weren't edited and take the new defaults, while York stays. The list
  // counts as one edited value: it keeps a,mine and takes none of p,q,r.
  expect(describeForm()).toBe("Cy,York,Low,a,mine unsaved");
  await press("Discard");
  expect(describeForm()).toBe("Cy,Hull,Low,p,q,r clean");
  // Typing after the reset shows that the replaced rows are still connected to the form.
  await type("Row 1", "again");
  expect(describeForm()).toBe("Cy,Hull,Low,again,q,r unsaved");
});

test("an edit that matches the new defaults no longer counts as unsaved", async () => {
  const { setDefaults } = renderForm();
  await type("Name", "Bo");
  await setDefaults({ name: "Bo" });
  expect(describeForm()).toBe("Bo,Bath,High,a,b clean");
});

test("sends all fields once, trimmed, however often the user presses Enter or Save", async () => {
  // The name "Fixed" disables the City field, whose value must be sent all the same.
  const { send, answer } = renderForm({ start: { ...INITIAL_VALUES, name: "Fixed" } });
  // The space makes the name "Fixed ", which the schema trims. The first Enter starts a save that
  // stays pending, so the second one and the double click must not send again.
  await userEvent.type(getField("Name"), " {Enter}{Enter}");
  await userEvent.dblClick(screen.getByRole("button", { name: "Save" }));
  expect(send.mock.calls.map(([valid]) => valid)).toEqual([{ ...INITIAL_VALUES, name: "Fixed" }]);
  answer.resolve({ ...INITIAL_VALUES, name: "FIXED" });
  await waitFor(() => expect(describeForm()).toBe("FIXED,Bath,High,a,b clean"));
});

test("text typed during a save stays as an unsaved edit, and keeps the focus", async () => {
  const { answer, setDefaults } = renderForm();
  await press("Save");
  await userEvent.type(getField("Row 2"), "!");
  // These defaults arrive during the save, but the response is newer, so the name ends as "ADA"
  // and not "Meanwhile".
  await setDefaults({ name: "Meanwhile" });
  answer.resolve({ ...INITIAL_VALUES, name: "ADA" });
  // The save sent "b", so "b!" is an edit on top of the saved values and stays unsaved.
  await waitFor(() => expect(describeForm()).toBe("ADA,Bath,High,a,b! unsaved"));
  expect(document.activeElement).toBe(getField("Row 2"));
});

test("after a save without a response, new defaults still update the other fields", async () => {
  const { answer, setDefaults, getToasts } = renderForm();
  await type("City", "York");
  await press("Save");
  answer.reject(toApiError(500, {}));
  await waitFor(() => expect(getToasts()).toHaveLength(1));
  // Goes back to the original default after York was sent. As the failed request may still have
  // stored York, "Bath" has to count as an edit.
  await type("City", "Bath");
  await setDefaults({ name: "Theirs", address: { city: "York", street: "Theirs" } });
  // The new defaults do contain York, so "Bath" stays as an unsaved edit while the name and street
  // follow the defaults.
  expect(describeForm()).toBe("Theirs,Bath,Theirs,a,b unsaved");
});

test("a form that closes after saving is locked during the save, and keeps its text if the save fails", async () => {
  const { answer } = renderForm({ closeView: () => {} });
  await type("City", "York");
  await press("Save");
  // Neither this text nor the removal of the row may take effect, because anything changed now
  // would be lost when the form closes.
  await userEvent.type(getField("City"), " late");
  await press("Remove row 1");
  expect(describeForm()).toBe("Ada,York,High,a,b unsaved");
  answer.reject(createError("address", "city"));
  await waitFor(() => expect(getAlerts()).toEqual(["No"]));
  expect(document.activeElement).toBe(getField("City"));
  // Typing works again, so the failed save has unlocked the form, and the focus is in the field
  // with the error.
  await userEvent.keyboard("!");
  expect(describeForm()).toBe("Ada,York!,High,a,b unsaved");
});

test("focuses an invalid field, and shows its error until an edit in any field fixes it", async () => {
  const { send } = renderForm();
  await type("Name", "Bath");
  // The name equals the city already, but the error waits for the first attempt to save.
  expect(getAlerts()).toEqual([]);
  await press("Save");
  expect(document.activeElement).toBe(screen.getByRole("textbox", { description: "Not the city" }));
  // The error belongs to the name, yet it disappears when the city changes, so the whole schema
  // has to be checked again after an edit.
  await type("City", "York");
  expect(getAlerts()).toEqual([]);
  expect(send).not.toHaveBeenCalled();
});

// Each row gives the expected alerts, then the expected toasts. The path supplier.name matches no
// field in full, yet its message must appear in the form. The toast about `unseen` names the
// field, because nothing on the page shows what it is about.
test.each([
  ["a row's field", createError("rows", 1, "text"), ["No"], []],
  ["a nested field", createError("supplier", "name"), ["No"], []],
  ["a field that isn't visible", createError("unseen"), [], ["unseen: No"]],
  ["no field", toApiError(409, { detail: "Too late" }), [], ["Too late"]],
])("shows an error about %s only once", async (_, error, expectedAlerts, expectedToasts) => {
  const { answer, getToasts, send } = renderForm();
  await press("Save");
  answer.reject(error);
  await waitFor(() => expect([getAlerts(), getToasts()]).toEqual([expectedAlerts, expectedToasts]));
  // Editing another field must not remove an error from the server, which the schema can't check
  // again.
  await type("City", "York");
  expect(getAlerts()).toEqual(expectedAlerts);
  // Such an error mustn't block the next attempt either, so `send` is called a second time.
  await press("Save");
  expect(send).toHaveBeenCalledTimes(2);
});

// The schema rejects the empty `unseen` before anything is sent. With no element to focus, the
// message has to appear as a toast.
test("reports an invalid field that isn't visible", async () => {
  const { getToasts } = renderForm({ start: { ...INITIAL_VALUES, unseen: "" } });
  await press("Save");
  expect(getToasts()).toEqual(["Something else is missing"]);
});
