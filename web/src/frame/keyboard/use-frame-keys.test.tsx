/*
 * Tests the global shortcuts with a small component whose text field tells, through its label,
 * whether the assistant is open. Events go to the field or to the window, to tell typing apart
 * from keys pressed elsewhere. The mocks aren't cleared between steps, so the call counts build on
 * each other and the order of the steps matters.
 */
import { fireEvent, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { useAssistant } from "../assistant/assistant-state.tsx";
import { renderFramePart } from "../frame-test-kit.tsx";
import { useFrameKeys } from "./use-frame-keys.ts";

const openShortcuts = vi.fn();
const toggleNavigation = vi.fn();

function Frame() {
  useFrameKeys(openShortcuts, toggleNavigation);
  return <input aria-label={useAssistant().sheetOpen ? "Assistant is open" : "Assistant is closed"} />;
}

test('handles the global shortcuts, but ignores "?" in a text field and keys with other modifiers', () => {
  renderFramePart(<Frame />);
  const field = screen.getByRole("textbox");

  fireEvent.keyDown(field, { key: "?", shiftKey: true });
  fireEvent.keyDown(window, { key: "?", ctrlKey: true });
  expect(openShortcuts).not.toHaveBeenCalled();
  fireEvent.keyDown(window, { key: "?", shiftKey: true });
  expect(openShortcuts).toHaveBeenCalledOnce();

  fireEvent.keyDown(field, { key: "B", ctrlKey: true, shiftKey: true });
  expect(toggleNavigation).not.toHaveBeenCalled();
  // fireEvent returns false if a handler called preventDefault, so this also checks that the
  // browser's own action is suppressed. The capital B without Shift shows that case doesn't
  // matter.
  expect(fireEvent.keyDown(field, { key: "B", metaKey: true })).toBe(false);
  expect(toggleNavigation).toHaveBeenCalledOnce();

  fireEvent.keyDown(field, { key: "j", ctrlKey: true });
  expect(field.getAttribute("aria-label")).toBe("Assistant is open");
  fireEvent.keyDown(field, { key: "j", ctrlKey: true });
  expect(field.getAttribute("aria-label")).toBe("Assistant is closed");
  // The browser repeats the event while the key is held down.
  fireEvent.keyDown(field, { key: "j", ctrlKey: true, repeat: true });
  // If repeats weren't ignored, the last event would have opened the assistant again.
  expect(field.getAttribute("aria-label")).toBe("Assistant is closed");
});
