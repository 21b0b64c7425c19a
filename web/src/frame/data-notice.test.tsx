/*
 * Tests how the Amazon setup state follows from integrations, loading and role, and which text the
 * data notice shows. The notice tests render it with a partial user record, a path and a demo
 * fallback, and read the text of the element with the role "note". The data mode and the spied
 * endpoint are shared between tests, so both are reset after each one.
 */
import { fireEvent, screen, waitFor } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { setDataMode } from "#core/api/data-mode.ts";
import { endpoints } from "#core/api/endpoints.ts";
import type { MeRecord } from "#core/api/records/account.ts";
import type { Integration } from "#core/api/records/integrations.ts";
import { amazonSetupState } from "./amazon-setup.ts";
import { DataNotice } from "./data-notice.tsx";
import { renderFramePart } from "./frame-test-kit.tsx";

afterEach(() => {
  setDataMode(null);
  vi.restoreAllMocks();
});

const createIntegration = (part: Partial<Integration> = {}) =>
  ({ key: "amazon_spapi", status: "available", reason_kind: null, ...part }) as Integration;

// A missing list means "unknown" while loading and "connect" afterwards, even for a viewer. With
// an available integration the role counts: an analyst has to ask an admin, but an undefined role
// gets "connect".
test.each([
  [undefined, true, "owner", "unknown"],
  [undefined, false, "viewer", "connect"],
  [[], false, "owner", "not-offered"],
  [[createIntegration({ reason_kind: "not_configured" })], false, "owner", "not-offered"],
  [[createIntegration({ status: "disabled" })], false, "owner", "not-offered"],
  [[createIntegration({ status: "error", reason_kind: "expired" })], false, "admin", "connect"],
  [[createIntegration()], false, "analyst", "ask-admin"],
  [[createIntegration()], false, undefined, "connect"],
] as const)(
  "with the integrations %j, loading %s and the role %s, the setup state is %s",
  (integrations, isLoading, role, expected) => {
    // "as const" makes the rows read-only, so the list is copied into a mutable array; undefined
    // passes through.
    expect(amazonSetupState(integrations && [...integrations], isLoading, role)).toBe(expected);
  },
);

const renderNotice = (me: Partial<MeRecord>, { path = "/", fallbackDemo = false } = {}) =>
  renderFramePart(<DataNotice fallbackDemo={fallbackDemo} />, { me, path });
/**
 * Undefined when no notice is rendered, which the test for live data relies on.
 */
const getNotice = () => screen.queryByRole("note")?.textContent;

test("labels sample data, and offers to switch to the user's own workspace", () => {
  const { auth } = renderNotice({}, { fallbackDemo: true });
  expect(getNotice()).toContain("Demo Workspace: sample data, not real Amazon data.");
  fireEvent.click(screen.getByRole("button", { name: "Switch to Harbor Lane" }));
  expect(auth.setOrganization).toHaveBeenCalledWith("w1");
});

test("the data mode of the last response overrides the one in the user's record", () => {
  setDataMode("live");
  renderNotice({ data_mode: "setup" }, { fallbackDemo: true });
  expect(getNotice()).toBeUndefined();
});

test("tells users who can't connect the seller account who can", async () => {
  vi.spyOn(endpoints, "integrations").mockResolvedValue([createIntegration()]);
  renderNotice({ data_mode: "setup", role: "viewer" });
  // Checked before the mocked request resolves, so the text doesn't depend on the role yet.
  expect(getNotice()).toBe(
    "Amazon not connected: Amazon figures appear once you connect your seller account.",
  );
  await waitFor(() => expect(getNotice()).toContain("once a workspace owner or admin connects"));
  expect(screen.getByRole("link").textContent).toBe("Integrations");
});

// An empty detail falls back to a standard text, and a period is added where the detail lacks one.
// "Review" appears on "/" but not on the integrations page.
test.each([
  ["/", "", "Amazon connection: checking access to your seller data.Review"],
  ["/integrations", "2 of 3 reports are in", "Amazon connection: 2 of 3 reports are in."],
  ["/integrations", "Amazon refused an operation.", "Amazon connection: Amazon refused an operation."],
])("while Amazon is connecting, the notice on %s shows the progress", (path, data_mode_detail, expected) => {
  renderNotice({ data_mode: "connecting", data_mode_detail }, { path });
  expect(getNotice()).toBe(expected);
});
