/*
 * Checks how Button treats its loading flag with and without asChild, how a caller's classes
 * replace the built-in ones, and which look buttonVariants falls back to.
 */
import { fireEvent, render, screen } from "@testing-library/react";
import { Plus } from "lucide-react";
import { expect, test, vi } from "vitest";
import { Button, buttonVariants } from "./button.tsx";

test("a loading button shows a spinner and can still be clicked", () => {
  const onClick = vi.fn();
  render(
    <Button loading onClick={onClick}>
      <Plus /> Add
    </Button>,
  );
  const button = screen.getByRole("button", { name: "Add" });
  // The Plus icon stays in the DOM and only a class hides it, so the first svg is the spinner
  // because it is rendered before the children.
  expect(button.querySelector("svg")?.hasAttribute("data-spinner")).toBe(true);
  expect(button.getAttribute("aria-busy")).toBe("true");
  fireEvent.click(button);
  expect(onClick).toHaveBeenCalledOnce();
});

test("a link can look like a button, but never shows a spinner", () => {
  render(
    <Button asChild loading variant="primary" className="h-12 rounded-card">
      <a href="/leads">Leads</a>
    </Button>,
  );
  const link = screen.getByRole("link", { name: "Leads" });
  expect(link.dataset).toMatchObject({ slot: "button", variant: "primary", size: "md" });
  expect(link.querySelector("svg")).toBeNull();
  expect(link.className).toMatch(/\bh-12\b/);
  // The caller's h-12 and rounded-card must replace h-8 and rounded-ctl, not just join them.
  expect(link.className).not.toMatch(/\bh-8\b|rounded-ctl/);
});

test("buttons are quiet by default", () => {
  expect(buttonVariants()).toBe(buttonVariants({ variant: "quiet", size: "md" }));
});
