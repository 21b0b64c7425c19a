/*
 * Tests the keyboard control of the theme switch in both layouts, by the label of the checked
 * radio button.
 */
import { fireEvent, render, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { chooseLayout } from "#ui/layout/store.ts";
import { ThemeSwitch } from "./theme-switch.tsx";

const getCheckedTheme = () => screen.getByRole("radio", { checked: true }).getAttribute("aria-label");

test("the arrow keys change the theme immediately and wrap around", () => {
  chooseLayout("sleek");
  render(<ThemeSwitch />);
  fireEvent.click(screen.getByRole("radio", { name: "Follow the system" }));
  fireEvent.keyDown(document.activeElement!, { key: "ArrowRight" });
  fireEvent.keyDown(screen.getByRole("radio", { checked: true }), { key: "ArrowRight" });
  // "Follow the system" is the last of three options, so a step to the right wraps to the first:
  // (2 + 1 + 3) % 3 = 0.
  expect(getCheckedTheme()).toBe("Dawn (light)");
  expect(document.activeElement).toBe(screen.getByRole("radio", { checked: true }));
});

test("in aura, every arrow key switches to the other theme", () => {
  chooseLayout("aura");
  render(<ThemeSwitch />);
  const before = getCheckedTheme();
  for (const key of ["ArrowLeft", "ArrowDown"]) {
    fireEvent.keyDown(screen.getByRole("radio", { checked: true }), { key });
    // With two options, a step in either direction reaches the other one. ArrowLeft therefore
    // leaves the first theme, and ArrowDown comes back to it.
    expect(getCheckedTheme() === before).toBe(key === "ArrowDown");
  }
});
