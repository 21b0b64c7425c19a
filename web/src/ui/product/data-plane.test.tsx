/*
 * Tests keyboard use of the source switch through its radio roles, as a screen reader would see
 * it.
 */
import { fireEvent, render, screen } from "@testing-library/react";
import { useState } from "react";
import { expect, test } from "vitest";
import type { DataPlane } from "#core/api/plane.ts";
import { PlaneSwitch } from "./data-plane.tsx";

/**
 * The switch is controlled, so without this state the selection would never change.
 */
function Switch() {
  const [plane, setPlane] = useState<DataPlane>("keepa");
  return <PlaneSwitch label="Source" value={plane} onChange={setPlane} />;
}

test("chooses a source with the arrow keys, wraps around and moves the focus", () => {
  render(<Switch />);
  const [amazon, keepa] = screen.getAllByRole("radio");
  keepa!.focus();
  // Keepa is the last option, so moving right wraps around to Amazon; the arrow up below wraps
  // back.
  fireEvent.keyDown(keepa!, { key: "ArrowRight" });
  expect(document.activeElement).toBe(amazon);
  expect([amazon!.getAttribute("aria-checked"), amazon!.tabIndex, keepa!.tabIndex]).toEqual(["true", 0, -1]);
  fireEvent.keyDown(amazon!, { key: "ArrowUp" });
  expect(document.activeElement).toBe(keepa);
});
