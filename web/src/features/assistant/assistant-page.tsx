import { AssistantConversation } from "#frame/assistant/assistant-conversation.tsx";
import { useIsHistoryNavigation } from "#ui/keyboard/use-initial-focus.ts";
import { PageHeader } from "#ui/page/page-header.tsx";

/** Shows the same conversation as the side panel, but on a full page. */
export const AssistantPage = () => (
  <div className="mx-auto flex min-h-[calc(100dvh-9rem)] max-w-[760px] flex-col">
    <PageHeader
      title="Assistant"
      plane="amazon"
      description="Ask about your leads, products, approvals and profit."
      about="Answers come only from data already in Zanquill, and each one shows the lookups it ran. The assistant is read-only: it looks things up and explains them, and never finds products to source."
    />
    <AssistantConversation autoFocus={!useIsHistoryNavigation()} />
  </div>
);
