/*
 * Renders a real `DataTable` with two rows and checks the row actions through user events: every
 * way to run an action, where the focus goes afterwards, and which menu entries are rendered.
 */
import { render, screen, waitFor } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { expect, test, vi } from "vitest";
import { DataTable } from "./data-table.tsx";
import { type RowActionSet, RowButtons } from "./row-actions.tsx";

function showRows(rowActions: (name: string) => RowActionSet) {
  const onRowOpen = vi.fn();
  render(
    <DataTable
      id="actions"
      rows={["lamp", "desk"]}
      rowKey={(name) => name}
      columns={[{ id: "actions", header: "Actions", cell: () => <RowButtons /> }]}
      rowActions={rowActions}
      onRowOpen={onRowOpen}
    />,
  );
  // The first row is the header, so `rows[0]` is "lamp" and `rows[1]` is "desk".
  return { onRowOpen, rows: screen.getAllByRole("row").slice(1) };
}

test("runs an action from its button, a right click, “…” or “.”, then returns the focus to the row", async () => {
  const onEdit = vi.fn();
  const { onRowOpen, rows } = showRows((name) => {
    const edit = { label: "Edit", onSelect: () => onEdit(name) };
    return { menu: [edit], buttons: [{ ...edit, name: `Edit ${name}` }], menuLabel: `Actions for ${name}` };
  });
  const chooseEdit = () => userEvent.click(screen.getByRole("menuitem", { name: "Edit" }));

  await userEvent.click(screen.getByRole("button", { name: "Edit desk" }));
  await userEvent.pointer({ keys: "[MouseRight]", target: rows[1] });
  await chooseEdit();
  await userEvent.click(screen.getByRole("button", { name: "Actions for lamp" }));
  await chooseEdit();
  // The "." key acts on the focused row, so wait until the closed menu has given the focus back to
  // "lamp".
  await waitFor(() => expect(document.activeElement).toBe(rows[0]));
  // "." opens the menu of the focused row, and Enter chooses its only entry.
  await userEvent.keyboard(".{Enter}");
  await waitFor(() => expect(document.activeElement).toBe(rows[0]));
  await userEvent.keyboard("{ArrowDown}");

  expect(document.activeElement).toBe(rows[1]);
  // In order: the button and the right click on "desk", then the "…" button and the "." key on
  // "lamp".
  expect(onEdit.mock.calls.flat()).toEqual(["desk", "desk", "lamp", "lamp"]);
  expect(onRowOpen).not.toHaveBeenCalled();
});

const renderEntry = vi.fn();
/**
 * Records when it renders, which shows whether the menu's content exists yet.
 */
const Entry = (): null => renderEntry();

test("builds the menu only when it opens, without unneeded separators", async () => {
  const { rows } = showRows(() => ({
    menu: [
      false,
      "separator",
      { label: "A" },
      "separator",
      null,
      "separator",
      <Entry key="own" />,
      "separator",
    ],
  }));
  expect(renderEntry).not.toHaveBeenCalled();
  await userEvent.pointer({ keys: "[MouseRight]", target: rows[0] });
  expect(renderEntry).toHaveBeenCalled();
  // Without the falsy entries, the list is separator, A, separator, separator, `Entry`, separator.
  // Only the third separator comes after an action and directly before another one, so only that
  // one stays.
  expect(screen.getAllByRole("separator")).toHaveLength(1);
});
