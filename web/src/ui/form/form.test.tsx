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

const schema = z
  .object({
    name: z.string().trim().min(1, "Enter a name"),
    address: z.object({ city: z.string(), street: z.string() }),
    unseen: z.string().min(1, "Something else is missing"),
    rows: z.array(z.object({ text: z.string() })),
  })
  .refine(({ name, address }) => name !== address.city, { path: ["name"], message: "Not the city" });
type Values = z.output<typeof schema>;

const rows = (...texts: string[]) => texts.map((text) => ({ text }));
const START: Values = {
  name: "Ada",
  address: { city: "Bath", street: "High" },
  unseen: "x",
  rows: rows("a", "b"),
};

interface SampleProps {
  defaults: Values;
  send: (values: Values) => Promise<Values>;
  closes?: () => void;
}

function Sample({ defaults, send, closes }: SampleProps) {
  const form = useForm({ schema, defaults, unsaved: false, send, saved: (stored) => stored, closes });
  return (
    <Form form={form}>
      <TextField form={form} name="name" label="Name" />
      <TextField form={form} name="address.city" label="City" disabled={defaults.name === "Fixed"} />
      <TextField form={form} name="address.street" label="Street" />
      <FieldRows form={form} name="rows" item="row" newRow={{ text: "" }}>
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

function open({ start = START, closes }: Partial<SampleProps> & { start?: Values } = {}) {
  const answer = Promise.withResolvers<Values>();
  const send = vi.fn((_: Values) => answer.promise);
  const toasts = vi.spyOn(toast, "error").mockClear();
  const cache = createQueryClient();
  const view = (defaults: Values) => (
    <QueryClientProvider client={cache}>
      <Sample defaults={defaults} send={send} closes={closes} />
    </QueryClientProvider>
  );
  const { rerender } = render(view(start));
  return {
    send,
    answer,
    toasts: () => toasts.mock.calls.map(([words]) => words),
    setDefaults: (changes: Partial<Values>) => act(async () => rerender(view({ ...START, ...changes }))),
  };
}

const field = (name: string) => screen.getByRole("textbox", { name });
const type = (name: string, value: string) =>
  act(async () => void fireEvent.change(field(name), { target: { value } }));
const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));
const shown = () =>
  `${screen.getAllByRole<HTMLInputElement>("textbox").map(({ value }) => value)} ${screen.getByRole("status").textContent}`;
const refusal = (...loc: (string | number)[]) =>
  toApiError(422, { detail: [{ loc: ["body", ...loc], msg: "No" }] });
const alerts = () => screen.queryAllByRole("alert").map(({ textContent }) => textContent);

test("new defaults update the fields that weren't edited, and Discard returns to them", async () => {
  const { setDefaults } = open();
  await setDefaults({ name: "Bo", rows: rows("x", "a", "b") });
  expect(shown()).toBe("Bo,Bath,High,x,a,b clean");

  await type("City", "York");
  await press("Remove row 1");
  await type("Row 2", "mine");
  await setDefaults({ name: "Cy", address: { city: "Hull", street: "Low" }, rows: rows("p", "q", "r") });
  expect(shown()).toBe("Cy,York,Low,a,mine unsaved");
  await press("Discard");
  expect(shown()).toBe("Cy,Hull,Low,p,q,r clean");
  await type("Row 1", "again");
  expect(shown()).toBe("Cy,Hull,Low,again,q,r unsaved");
});

test("an edit that matches the new defaults no longer counts as unsaved", async () => {
  const { setDefaults } = open();
  await type("Name", "Bo");
  await setDefaults({ name: "Bo" });
  expect(shown()).toBe("Bo,Bath,High,a,b clean");
});

test("sends all fields once, trimmed, however often the user presses Enter or Save", async () => {
  const { send, answer } = open({ start: { ...START, name: "Fixed" } });
  await userEvent.type(field("Name"), " {Enter}{Enter}");
  await userEvent.dblClick(screen.getByRole("button", { name: "Save" }));
  expect(send.mock.calls.map(([valid]) => valid)).toEqual([{ ...START, name: "Fixed" }]);
  answer.resolve({ ...START, name: "FIXED" });
  await waitFor(() => expect(shown()).toBe("FIXED,Bath,High,a,b clean"));
});

test("text typed during a save stays as an unsaved edit, and keeps the focus", async () => {
  const { answer, setDefaults } = open();
  await press("Save");
  await userEvent.type(field("Row 2"), "!");
  await setDefaults({ name: "Meanwhile" });
  answer.resolve({ ...START, name: "ADA" });
  await waitFor(() => expect(shown()).toBe("ADA,Bath,High,a,b! unsaved"));
  expect(document.activeElement).toBe(field("Row 2"));
});

test("after a save without a response, new defaults still update the other fields", async () => {
  const { answer, setDefaults, toasts } = open();
  await type("City", "York");
  await press("Save");
  answer.reject(toApiError(500, {}));
  await waitFor(() => expect(toasts()).toHaveLength(1));
  await type("City", "Bath");
  await setDefaults({ name: "Theirs", address: { city: "York", street: "Theirs" } });
  expect(shown()).toBe("Theirs,Bath,Theirs,a,b unsaved");
});

test("a form that closes after saving is locked during the save, and keeps its text if the save fails", async () => {
  const { answer } = open({ closes: () => {} });
  await type("City", "York");
  await press("Save");
  await userEvent.type(field("City"), " late");
  await press("Remove row 1");
  expect(shown()).toBe("Ada,York,High,a,b unsaved");
  answer.reject(refusal("address", "city"));
  await waitFor(() => expect(alerts()).toEqual(["No"]));
  expect(document.activeElement).toBe(field("City"));
  await userEvent.keyboard("!");
  expect(shown()).toBe("Ada,York!,High,a,b unsaved");
});

test("focuses an invalid field, and shows its error until an edit in any field fixes it", async () => {
  const { send } = open();
  await type("Name", "Bath");
  expect(alerts()).toEqual([]);
  await press("Save");
  expect(document.activeElement).toBe(screen.getByRole("textbox", { description: "Not the city" }));
  await type("City", "York");
  expect(alerts()).toEqual([]);
  expect(send).not.toHaveBeenCalled();
});

test.each([
  ["a row's field", refusal("rows", 1, "text"), ["No"], []],
  ["a nested field", refusal("supplier", "name"), ["No"], []],
  ["a field that isn't visible", refusal("unseen"), [], ["unseen: No"]],
  ["no field", toApiError(409, { detail: "Too late" }), [], ["Too late"]],
])("shows an error about %s only once", async (_, error, inForm, toasted) => {
  const { answer, toasts, send } = open();
  await press("Save");
  answer.reject(error);
  await waitFor(() => expect([alerts(), toasts()]).toEqual([inForm, toasted]));
  await type("City", "York");
  expect(alerts()).toEqual(inForm);
  await press("Save");
  expect(send).toHaveBeenCalledTimes(2);
});

test("reports an invalid field that isn't visible", async () => {
  const { toasts } = open({ start: { ...START, unseen: "" } });
  await press("Save");
  expect(toasts()).toEqual(["Something else is missing"]);
});
