/*
 * Drops files of chosen sizes on FileDrop to check the size limit, what stays on screen after a
 * rejection, and that a disabled field still cancels the browser's own handling.
 */
import { fireEvent, render, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { FileDrop } from "./file-drop.tsx";

const createFile = (name: string, size: number) => new File([new Uint8Array(size)], name);

test("accepts the first dropped file, unless it's too large", () => {
  const onFile = vi.fn();
  render(<FileDrop onFile={onFile} maxBytes={1024} label="Drop it" />);
  const zone = screen.getByText("Drop it");
  // Exactly at the limit, which counts as fitting. Only 1025 bytes and more are rejected.
  const fits = createFile("stock.csv", 1024);

  fireEvent.drop(zone, { dataTransfer: { files: [fits, createFile("second.csv", 1)] } });
  expect(onFile.mock.calls).toEqual([[fits]]);

  fireEvent.drop(zone, { dataTransfer: { files: [createFile("large.csv", 1025)] } });
  expect(onFile).toHaveBeenCalledOnce();
  expect(screen.getByRole("alert").textContent).toBe("That file is 1.0 KB. The limit is 1.0 KB.");
  // The rejected file replaces neither the earlier selection nor its line on the screen.
  expect(screen.getByText("Selected: stock.csv (1.0 KB)")).toBeDefined();
});

test("ignores a file dropped on a disabled field, and keeps the browser from opening it", () => {
  const onFile = vi.fn();
  render(<FileDrop disabled onFile={onFile} label="Drop it" />);
  const isLeftToThePage = fireEvent.drop(screen.getByText("Drop it"), {
    dataTransfer: { files: [createFile("stock.csv", 1)] },
  });
  // fireEvent returns false if a handler called preventDefault, so the browser won't open the
  // file.
  expect(isLeftToThePage).toBe(false);
  expect(onFile).not.toHaveBeenCalled();
});
