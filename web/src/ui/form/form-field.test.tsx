/*
 * Checks which text `aria-describedby` points to as a field's error and hint come and go, and that
 * a description set on the control itself is left alone.
 */
import { render, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { Input } from "../controls/input.tsx";
import { FormField } from "./form-field.tsx";

test("links the control to its visible error or hint", () => {
  const createField = (notes: { error?: string; hint?: string }) => (
    <FormField label="Price" htmlFor="price" {...notes}>
      <Input id="price" />
    </FormField>
  );
  // Resolved anew on each call, because the attribute changes with every rerender.
  const getDescriptionId = () => screen.getByLabelText("Price").getAttribute("aria-describedby");
  const { rerender } = render(createField({ error: "Too high", hint: "In dollars" }));
  expect(screen.getByRole("alert").id).toBe(getDescriptionId());
  expect(screen.queryByText("In dollars")).toBeNull();
  rerender(createField({ hint: "In dollars" }));
  expect(screen.getByText("In dollars").id).toBe(getDescriptionId());
  // Without a note the attribute has to go, or it would point to an element that no longer exists.
  rerender(createField({}));
  expect(getDescriptionId()).toBeNull();
});

// "elsewhere" is on the control before the field's layout effect runs, so the effect must leave it
// in place despite the hint.
test("keeps the control's own description", () => {
  render(
    <FormField label="Price" htmlFor="price" hint="In dollars">
      <Input id="price" aria-describedby="elsewhere" />
    </FormField>,
  );
  expect(screen.getByLabelText("Price").getAttribute("aria-describedby")).toBe("elsewhere");
});
