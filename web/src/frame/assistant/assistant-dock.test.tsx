import { act, fireEvent, screen, waitFor } from "@testing-library/react";
import { beforeEach, expect, test, vi } from "vitest";
import { ApiError } from "#core/api/api-error.ts";
import { endpoints } from "#core/api/endpoints.ts";
import type { ChatAnswer } from "#core/api/records/assistant.ts";
import { setWindowWidth } from "#testing/window-width.ts";
import { renderFramePart } from "../frame-test-kit.tsx";
import { AssistantDock, AssistantToggle } from "./assistant-dock.tsx";

vi.mock("#core/api/endpoints.ts", async (original) => {
  const real = await original<typeof import("#core/api/endpoints.ts")>();
  return { ...real, endpoints: { ...real.endpoints, aiChat: vi.fn() } };
});
const aiChat = vi.mocked(endpoints.aiChat);

function openDock(path = "/leads") {
  const rendered = renderFramePart(
    <>
      <AssistantToggle aria-label="Ask" />
      <main id="main" tabIndex={-1} />
      <AssistantDock />
    </>,
    { path },
  );
  const opener = screen.getByRole("button", { name: "Ask" });
  opener.focus();
  fireEvent.click(opener);
  return { ...rendered, opener };
}

const findField = () => screen.findByRole<HTMLTextAreaElement>("textbox", { name: "Message the assistant" });
const sendText = async (text: string) => {
  fireEvent.change(await findField(), { target: { value: text } });
  fireEvent.keyDown(await findField(), { key: "Enter" });
};

beforeEach(() => {
  aiChat.mockReset();
  setWindowWidth(1280);
});

test("takes the focus beside a wide page, and returns it on Escape", async () => {
  const { opener } = openDock();
  expect(screen.getByRole("complementary", { name: "Assistant" }).id).toBe("assistant-dock");
  await waitFor(async () => expect(document.activeElement).toBe(await findField()));
  fireEvent.keyDown(await findField(), { key: "Escape" });
  expect(screen.queryByRole("complementary")).toBeNull();
  expect(document.activeElement).toBe(opener);
});

test("the conversation survives closing the panel and changing pages, and the assistant's own page has no panel", async () => {
  const links = [{ href: "/leads", label: "All leads" }];
  aiChat.mockResolvedValue({ answer: "Twelve", answer_signature: "", engine: "rules", links } as ChatAnswer);
  const { opener, router } = openDock();
  await sendText("How many leads?");
  await screen.findByText("Twelve");
  fireEvent.click(opener);
  expect(screen.queryByText("Twelve")).toBeNull();

  setWindowWidth(1279);
  fireEvent.click(opener);
  expect(screen.getByRole("dialog", { name: "Assistant" }).textContent).toContain("Twelve");
  await act(() => router.navigate("/assistant"));
  expect(screen.queryByText("Twelve")).toBeNull();
  await act(() => router.navigate("/reports"));
  expect(screen.getByText("Twelve")).toBeTruthy();

  // Following a link closes the sheet, which covers the page.
  fireEvent.click(screen.getByRole("link", { name: "All leads" }));
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole("main")));
  expect(router.state.location.pathname).toBe("/leads");
});

test("keeps text that can't be sent yet, and says so if it's too short", async () => {
  openDock();
  await sendText(" a ");
  expect(screen.getByText("Type at least 2 characters.")).toBeTruthy();
  fireEvent.change(await findField(), { target: { value: "ab" } });
  expect(screen.queryByText("Type at least 2 characters.")).toBeNull();
  expect(aiChat).not.toHaveBeenCalled();

  aiChat.mockReturnValue(new Promise(() => {}));
  await sendText("first");
  await sendText("second");
  expect(aiChat).toHaveBeenCalledOnce();
  expect((await findField()).value).toBe("second");
});

test("tells users whose role can't use the assistant, and only lets them start over", async () => {
  aiChat.mockRejectedValue(new ApiError("forbidden", 403, "No"));
  openDock();
  await sendText("How many leads?");
  expect((await screen.findByRole("alert")).textContent).toContain("isn't available for your role");
  expect((await findField()).getAttribute("aria-disabled")).toBe("true");
  fireEvent.click(screen.getByRole("button", { name: "New conversation" }));
  expect(document.activeElement).toBe(await findField());
  expect(screen.getByText("What would you like to know?")).toBeTruthy();
});
