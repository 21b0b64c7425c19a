import { render, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { Input } from "../controls/input.tsx";
import { FormField } from "./form-field.tsx";

test("links the control to its visible error or hint", () => {
  const field = (notes: { error?: string; hint?: string }) => (
    <FormField label="Price" htmlFor="price" {...notes}>
      <Input id="price" />
    </FormField>
  );
  const described = () => screen.getByLabelText("Price").getAttribute("aria-describedby");
  const { rerender } = render(field({ error: "Too high", hint: "In dollars" }));
  expect(screen.getByRole("alert").id).toBe(described());
  expect(screen.queryByText("In dollars")).toBeNull();
  rerender(field({ hint: "In dollars" }));
  expect(screen.getByText("In dollars").id).toBe(described());
  rerender(field({}));
  expect(described()).toBeNull();
});

test("keeps the control's own description", () => {
  render(
    <FormField label="Price" htmlFor="price" hint="In dollars">
      <Input id="price" aria-describedby="elsewhere" />
    </FormField>,
  );
  expect(screen.getByLabelText("Price").getAttribute("aria-describedby")).toBe("elsewhere");
});
