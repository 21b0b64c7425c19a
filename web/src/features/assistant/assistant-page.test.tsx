/*
 * Follows one question through a lost response, a retry and a return through history, checking
 * after each step whether the message field has focus.
 */
import { expect, test } from "vitest";
import { openPage } from "#testing/open-page.tsx";

test("focuses the text field on arrival and after a retry, but not when the user comes back", async () => {
  const page = await openPage("/");
  const getField = () => page.main.getByRole("textbox", { name: "Message the assistant" });
  await page.go("/assistant");
  expect(document.activeElement).toBe(getField());

  const question = page.holdResponse("POST /ai/chat");
  await page.user.keyboard("How many leads?{Enter}");
  await question.lose();
  await page.user.click(await page.main.findByRole("button", { name: "Try again" }));
  expect(document.activeElement).toBe(getField());

  await page.go("/research");
  await page.go(-1);
  // Wait for the conversation to appear, or the focus check could pass before the page has
  // rendered.
  await page.main.findByText("How many leads?");
  expect(document.activeElement).not.toBe(getField());
});
