/*
 * Checks the keyboard shortcut of a row's context menu, with and without a menu button in the row.
 * Both cases render the same table and differ only in that button.
 */
import { fireEvent, render, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { TableCell, TableRow } from "../table/table.tsx";
import { ContextMenu, ContextMenuContent, ContextMenuItem, ContextMenuTrigger } from "./context-menu.tsx";

test.each([
  ["opens with “.”", false],
  ["doesn't open with “.” if the row has a menu button", true],
])("a row's context menu %s, and the row keeps its styles", async (_, hasButton) => {
  render(
    <table>
      <tbody>
        <ContextMenu>
          <ContextMenuTrigger asChild>
            <TableRow tabIndex={0}>
              <TableCell>{hasButton && <button type="button" data-row-menu="" />}</TableCell>
            </TableRow>
          </ContextMenuTrigger>
          <ContextMenuContent>
            <ContextMenuItem>Copy</ContextMenuItem>
          </ContextMenuContent>
        </ContextMenu>
      </tbody>
    </table>,
  );
  const row = screen.getByRole("row");
  // With `asChild`, the trigger must not replace the row's own slot name, because its styles
  // depend on it.
  expect(row.dataset.slot).toBe("table-row");
  fireEvent.keyDown(row, { key: "." });
  // Without the button, the item exists, so the comparison gives false, the same as `hasButton`.
  expect(screen.queryByRole("menuitem", { name: "Copy" }) === null).toBe(hasButton);
});
