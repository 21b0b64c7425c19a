/*
 * Checks that the same list of triggers is exposed as radio buttons when it has no panels, and as
 * tabs when it has some.
 */
import { fireEvent, render, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "./tabs.tsx";

const List = () => (
  <TabsList>
    <TabsTrigger value="open" count={0}>
      Open
    </TabsTrigger>
    <TabsTrigger value="done">Done</TabsTrigger>
  </TabsList>
);

test("without panels the row is a choice of one, which its owner decides", () => {
  const onValueChange = vi.fn();
  render(
    <Tabs value="open" onValueChange={onValueChange}>
      <List />
    </Tabs>,
  );
  const checked = () => screen.getAllByRole("radio").map((radio) => radio.getAttribute("aria-checked"));
  fireEvent.mouseDown(screen.getByRole("radio", { name: "Done" }));
  expect(onValueChange).toHaveBeenCalledExactlyOnceWith("done");
  // The test never changes `value`, so "Open" must stay checked even though the press reported
  // "done".
  expect(checked()).toEqual(["true", "false"]);
});

test("a panel makes them tabs", () => {
  render(
    <Tabs defaultValue="open">
      <List />
      <TabsContent value="open">Two shipments</TabsContent>
      <TabsContent value="done">Nothing</TabsContent>
    </Tabs>,
  );
  fireEvent.click(screen.getByRole("tab", { name: "Done" }));
  // `getByRole` throws if several elements match, so this also fails if the first panel is still
  // exposed.
  expect(screen.getByRole("tabpanel").textContent).toBe("Nothing");
});
