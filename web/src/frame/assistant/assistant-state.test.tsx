/*
 * Checks which changes of the signed-in user's record clear the shared conversation, by rendering
 * the provider again with different records.
 */
import { act, render } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import type { MeRecord } from "#core/api/records/account.ts";
import { AuthContext, type AuthContextValue } from "#core/session/desktop-auth-context.tsx";
import { AssistantProvider, type AssistantState, useAssistant } from "./assistant-state.tsx";

// The answer never arrives, so only a reset can set pending back to false.
vi.mock("#core/api/endpoints.ts", () => ({ endpoints: { aiChat: () => new Promise(() => {}) } }));

/**
 * Updated on each render of View, so the test always reads the latest state.
 */
let assistant: AssistantState;
function View() {
  assistant = useAssistant();
  return null;
}

test("the conversation ends when the workspace changes, but not when the user's record loads", () => {
  const inWorkspace = (organization_id?: string) => {
    // Without a workspace the record is null and the scope is ":". With "w1" it is "u1:w1".
    const me = organization_id ? ({ user_id: "u1", organization_id } as MeRecord) : null;
    return (
      <AuthContext value={{ me } as AuthContextValue}>
        <AssistantProvider>
          <View />
        </AssistantProvider>
      </AuthContext>
    );
  };

  const { rerender } = render(inWorkspace());
  act(() => assistant.send("Early"));
  // From ":" to "u1:w1" the question is kept.
  rerender(inWorkspace("w1"));
  expect(assistant).toMatchObject({ messages: [{ text: "Early" }], pending: true });
  // From "u1:w1" to "u1:w2" everything is cleared, including the pending state.
  rerender(inWorkspace("w2"));
  expect(assistant).toMatchObject({ messages: [], pending: false });
});
