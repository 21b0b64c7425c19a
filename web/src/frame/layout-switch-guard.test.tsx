/*
 * Clicks through layout switches in a small component that can hold two kinds of unsaved work and
 * a save that stays pending. The tests read the outcome from the layout store and from the dialog
 * that the guard returns.
 */
import { useMutation } from "@tanstack/react-query";
import { act, fireEvent, screen, waitFor } from "@testing-library/react";
import { beforeEach, expect, test } from "vitest";
import { useLeaveGuard } from "#ui/hooks/use-leave-guard.ts";
import { chooseLayout, getLayoutStyle } from "#ui/layout/store.ts";
import { useUnsavedChanges } from "#ui/layout/unsaved-changes.ts";
import { renderFramePart } from "./frame-test-kit.tsx";
import { useLayoutSwitchGuard } from "./layout-switch-guard.tsx";

// The store outlives a test. Without this reset, a test could start in "aura", where the Aura
// button does nothing.
beforeEach(() => chooseLayout("sleek"));

/**
 * Resolves the running save. It is only set once the mutation has started, so press "Save" before
 * calling it.
 */
let finish: () => void;

function Work({ unsaved = false, guarded = false }) {
  const { request, dialog } = useLayoutSwitchGuard();
  const saving = useMutation({ mutationFn: () => new Promise<void>((resolve) => (finish = resolve)) });
  useUnsavedChanges(unsaved, "Alert rule");
  useLeaveGuard(guarded, "your alert");
  return (
    <>
      <button type="button" onClick={() => saving.mutate()}>
        Save
      </button>
      <button type="button" onClick={() => request("aura")}>
        Aura
      </button>
      <button type="button" onClick={() => request("sleek")}>
        Sleek
      </button>
      {dialog}
    </>
  );
}

const press = (name: string) => fireEvent.click(screen.getByRole("button", { name }));

test("switches immediately if nothing would be lost, and does nothing if the layout is already active", () => {
  renderFramePart(<Work />);
  press("Aura");
  expect(getLayoutStyle()).toBe("aura");
  expect(screen.queryByRole("dialog")).toBeNull();
});

test.each([
  ["Alert rule", true],
  ["your alert", false],
])("asks about unsaved work (%s), and keeps it unless the user discards it", (name, unsaved) => {
  renderFramePart(<Work guarded unsaved={unsaved} />);
  press("Sleek");
  expect(screen.queryByRole("dialog")).toBeNull();
  press("Aura");
  expect(screen.getByRole("dialog").textContent).toContain(`unsaved changes in ${name}.`);
  press("Keep working");
  // "tide" is the style of the "sleek" layout, so this means that nothing has switched yet.
  expect(getLayoutStyle()).toBe("tide");
  press("Aura");
  press("Discard and switch");
  expect(getLayoutStyle()).toBe("aura");
});

test("the layout can't be switched while a save is running", async () => {
  renderFramePart(<Work />);
  // The async `act` lets the mutation start before the next click. Otherwise nothing would be
  // running, and the layout would switch without a dialog.
  await act(async () => press("Save"));
  press("Aura");
  const confirm = await screen.findByRole<HTMLButtonElement>("button", { name: "Switch to Aura" });
  await waitFor(() => expect(confirm.disabled).toBe(true));
  finish();
  await waitFor(() => expect(confirm.disabled).toBe(false));
  expect(screen.getByRole("dialog").textContent).not.toContain("still sending");
});
