/*
 * Renders real controls and drives them with simulated keys and clicks, to check what they do
 * while disabled or locked. The first test takes each control of a table through the same steps:
 * focus it, disable it with a rerender, try to use it, then move the focus on. The second test
 * locks text fields through `LockedContext` instead, without setting `disabled`.
 */
import { render, screen } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import type { ReactNode } from "react";
import { expect, test, vi } from "vitest";
import { Button } from "./button.tsx";
import { Checkbox } from "./checkbox.tsx";
import { FileDrop } from "./file-drop.tsx";
import { Input } from "./input.tsx";
import { Select, SelectTrigger } from "./select-menu.tsx";
import { Switch } from "./switch.tsx";
import { Textarea } from "./textarea.tsx";
import { ToggleGroup, ToggleGroupItem } from "./toggle-group.tsx";
import { LockedContext } from "./use-disabled.ts";

/**
 * `onUse` goes to whichever callback the control calls when it is used, so a single mock covers
 * all of them.
 */
type Control = (disabled: boolean, onUse: () => void) => ReactNode;

test.each<[string, Control]>([
  ["button", (disabled, onUse) => <Button type="submit" disabled={disabled} onClick={onUse} />],
  ["field", (disabled, onUse) => <Input disabled={disabled} onChange={onUse} />],
  ["text area", (disabled, onUse) => <Textarea disabled={disabled} onChange={onUse} />],
  ["checkbox", (disabled, onUse) => <Checkbox disabled={disabled} onCheckedChange={onUse} />],
  ["switch", (disabled, onUse) => <Switch disabled={disabled} onCheckedChange={onUse} />],
  ["file drop", (disabled, onUse) => <FileDrop disabled={disabled} onFile={onUse} />],
  [
    "select",
    (disabled, onUse) => (
      <Select disabled={disabled} onOpenChange={onUse}>
        <SelectTrigger />
      </Select>
    ),
  ],
  [
    "toggle",
    (disabled, onUse) => (
      <ToggleGroup type="single" disabled={disabled} onValueChange={onUse}>
        <ToggleGroupItem value="a" />
      </ToggleGroup>
    ),
  ],
])("a focused %s that becomes disabled keeps the focus, but ignores input", async (_, createControl) => {
  const user = userEvent.setup({ delay: null });
  const onUse = vi.fn();
  // Submitting the form counts as use too, which catches Enter in a field. The link gives the
  // focus somewhere to go after the control.
  const createForm = (disabled: boolean) => (
    <>
      <form onSubmit={onUse}>{createControl(disabled, onUse)}</form>
      <a href="/next">Next</a>
    </>
  );
  const { rerender } = render(createForm(false));
  await user.tab();
  const control = document.activeElement!;
  // Only `disabled` changes, so React keeps the same DOM node and `control` stays valid.
  rerender(createForm(true));
  expect(control.matches("[aria-disabled=true]:not([disabled])")).toBe(true);

  await user.keyboard("a {Enter}{ArrowDown}");
  await user.click(control);
  expect(onUse).not.toHaveBeenCalled();
  expect(document.activeElement).toBe(control);

  // Tab must still work on a disabled control. Once the focus has left, the native attribute
  // replaces `aria-disabled`.
  await user.tab();
  expect(document.activeElement).toBe(screen.getByRole("link"));
  expect(control.matches("[disabled]:not([aria-disabled])")).toBe(true);
});

test.each([Input, Textarea])(
  "clicking a locked text field moves the focus there, so that typing doesn't press the last button",
  async (Field) => {
    const user = userEvent.setup({ delay: null });
    render(
      <LockedContext value>
        <Field defaultValue="Sent" />
        <Button>Save</Button>
      </LockedContext>,
    );
    // Puts the focus on the button first. If the click on the field didn't move it, the space in
    // "great price" would press the button.
    await user.click(screen.getByRole("button"));
    const field = screen.getByRole("textbox");
    await user.click(field);
    await user.keyboard("great price");
    expect(document.activeElement).toBe(field);
    expect(field).toHaveProperty("value", "Sent");
  },
);
