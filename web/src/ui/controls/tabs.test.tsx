/*
 * Tests the two roles of Tabs, as a radio group without panels and as real tabs with them, and
 * also how panels with unsaved text stay mounted and how the list scrolls.
 */
import { fireEvent, render, screen } from "@testing-library/react";
import { useState } from "react";
import { expect, test, vi } from "vitest";
import { useLeaveGuard } from "../hooks/use-leave-guard.ts";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "./tabs.tsx";

const List = () => (
  <TabsList>
    <TabsTrigger value="open" count={0}>
      Open
    </TabsTrigger>
    <TabsTrigger value="done">Done</TabsTrigger>
  </TabsList>
);

test("without panels, tabs are radio buttons, and the parent decides which one is checked", () => {
  const onValueChange = vi.fn();
  render(
    <Tabs value="open" onValueChange={onValueChange}>
      <List />
    </Tabs>,
  );
  const getCheckedStates = () =>
    screen.getAllByRole("radio").map((radio) => radio.getAttribute("aria-checked"));
  // Pressing the mouse focuses the tab, and the focus selects it. The handler in TabsTrigger
  // prevents the default, so Radix doesn't report the same choice twice.
  fireEvent.mouseDown(screen.getByRole("radio", { name: "Done" }));
  expect(onValueChange).toHaveBeenCalledExactlyOnceWith("done");
  // The parent still passes "open", which takes precedence over the value that Tabs stores itself.
  expect(getCheckedStates()).toEqual(["true", "false"]);
});

test("with panels, tabs switch between them", () => {
  render(
    <Tabs defaultValue="open">
      <List />
      <TabsContent value="open">Two shipments</TabsContent>
      <TabsContent value="done">Nothing</TabsContent>
    </Tabs>,
  );
  // A click without a mouse press selects the tab too, because the click handler focuses it.
  fireEvent.click(screen.getByRole("tab", { name: "Done" }));
  expect(screen.getByRole("tabpanel").textContent).toBe("Nothing");
});

/**
 * The text lives in this component's state, so it would be lost if the panel were unmounted. The
 * guard is active only while the text isn't empty.
 */
function Note() {
  const [text, setText] = useState("");
  useLeaveGuard(text !== "", "your note");
  return <input value={text} onChange={({ target }) => setText(target.value)} />;
}

test("keeps a hidden panel while it contains unsaved text, and removes it afterwards", () => {
  render(
    <Tabs defaultValue="open">
      <List />
      <TabsContent value="open">
        <Note />
      </TabsContent>
      <TabsContent value="done">Nothing</TabsContent>
    </Tabs>,
  );
  const openTab = (name: string) => fireEvent.click(screen.getByRole("tab", { name }));
  const type = (value: string) => fireEvent.change(screen.getByRole("textbox"), { target: { value } });
  type("Quote");
  openTab("Done");
  expect(screen.getByRole("tabpanel").textContent).toBe("Nothing");
  // The name includes the count, because a count of 0 is shown as well.
  openTab("Open 0");
  expect(screen.getByRole("textbox")).toMatchObject({ value: "Quote" });
  type("");
  openTab("Done");
  // Queries the document directly, because role queries skip hidden elements and would miss an
  // input that is still mounted in a hidden panel.
  expect(document.querySelector("input")).toBeNull();
});

test("scrolls the chosen tab into view", () => {
  render(
    <Tabs defaultValue="open">
      <List />
    </Tabs>,
  );
  const list = screen.getByRole("radiogroup");
  const done = screen.getByRole("radio", { name: "Done" });
  list.scrollLeft = 0;
  // The fixed rectangles must be in place before the click, because the effect reads them when the
  // value changes. The tab ends at 340, and 48 px are kept free beside it, so the list scrolls by
  // 340 + 48 - 300 = 88.
  list.getBoundingClientRect = () => new DOMRect(0, 0, 300, 28);
  done.getBoundingClientRect = () => new DOMRect(260, 0, 80, 28);
  fireEvent.click(done);
  expect(list.scrollLeft).toBe(88);
});
