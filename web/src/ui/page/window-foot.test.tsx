/*
 * Checks where bars and messages end up at the bottom of the window, using fixed sizes and
 * positions instead of real layout. Each test mounts elements with the refs under test, then reads
 * the styles that those refs have set.
 */
import { render, screen } from "@testing-library/react";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import {
  dialogFootRef,
  floatingFootBarRef,
  footBarRef,
  messageContainerRef,
  panelFootRef,
} from "./window-foot.ts";

const Foot = ({ hasTray }: { hasTray: boolean }) => (
  <>
    <p ref={footBarRef}>Save</p>
    {hasTray && <p ref={floatingFootBarRef}>Tray</p>}
  </>
);

const getPositions = () => [
  screen.getByText("Save").style.bottom,
  screen.getByRole("log").style.getPropertyValue("--foot-clear"),
];

// The message container has to exist first, because `--foot-clear` is written on it.
beforeEach(() => void render(<div role="log" ref={messageContainerRef} />));

test("stacks a bar above the one below it, and messages above both", () => {
  const height = vi.spyOn(HTMLElement.prototype, "offsetHeight", "get").mockReturnValue(50);
  onTestFinished(() => height.mockRestore());
  const { rerender } = render(<Foot hasTray={false} />);
  rerender(<Foot hasTray />);
  // The tray comes last in the document, so it is at the bottom with its 12px gap and takes up
  // 62px. The save bar starts there and adds 50px, which gives 112px.
  expect(getPositions()).toEqual(["62px", "112px"]);
  rerender(<Foot hasTray={false} />);
  expect(getPositions()).toEqual(["0px", "50px"]);
});

// At 48px there is no room for messages below the footer, so they start at its top: 48 + 50 = 98.
// At 300px they fit below it, and only its height and gap count: 50 + 12 = 62.
test.each([
  [48, "98px"],
  [300, "62px"],
])("with a panel's footer %i px above the bottom edge, messages start at %s", (below, clear) => {
  const height = vi.spyOn(HTMLElement.prototype, "offsetHeight", "get").mockReturnValue(50);
  const place = vi
    .spyOn(Element.prototype, "getBoundingClientRect")
    .mockReturnValue(new DOMRect(0, innerHeight - below - 50, 400, 50));
  onTestFinished(() => [height, place].forEach((spy) => void spy.mockRestore()));
  render(<p ref={panelFootRef}>Save</p>);
  expect(getPositions()[1]).toBe(clear);
});

// The dialog's buttons matter only if they end less than 380px from the right edge and less than
// 120px from the bottom. The first case meets both, so messages start at 70 + 50 = 120.
test.each([
  ["in their corner", 300, 70, "120px"],
  ["above them", 300, 300, "0px"],
  ["beside them", 500, 70, "0px"],
])("moves messages only if they would cover a dialog's buttons: %s", (_, beside, below, clear) => {
  const place = vi
    .spyOn(Element.prototype, "getBoundingClientRect")
    .mockReturnValue(new DOMRect(innerWidth - beside - 400, innerHeight - below - 50, 400, 50));
  onTestFinished(() => place.mockRestore());
  render(<p ref={dialogFootRef}>Save</p>);
  expect(getPositions()[1]).toBe(clear);
});
