/*
 * Draws the shared conversation with its text field. Messages, the pending state and failures come
 * from useAssistant, while the unsent text and the choice to show a validation error live here.
 * Typed and suggested questions both go through submit, which checks them before sending. An
 * effect then scrolls to the end when a message is added there or the pending state or failure
 * changes. On the page the document scrolls; in the sheet the message area does.
 */
import { LoaderCircle } from "lucide-react";
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { isApiError } from "#core/api/api-error.ts";
import { useMotionAllowed } from "#ui/hooks/use-motion.ts";
import { mergeClasses } from "#ui/merge-classes.ts";
import { footBarRef, panelFootRef } from "#ui/page/window-foot.ts";
import { PlaneDot } from "#ui/product/data-plane.tsx";
import { RetryErrorBoundary } from "#ui/status/retry-error-boundary.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { AssistantRoleNotice } from "./answer-notes.tsx";
import { useAssistant } from "./assistant-state.tsx";
import { Composer } from "./composer.tsx";
import { validateAssistantInput } from "./conversation.ts";
import { AssistantMessageItem } from "./message-item.tsx";
import { SuggestedQuestions } from "./suggested-questions.tsx";

interface AssistantConversationProps {
  /** "sheet" is the narrow version beside a page. It has its own scroll area. */
  variant?: "page" | "sheet";
  /**
   * Focuses the text field once the view has mounted, without scrolling to it.
   */
  autoFocus?: boolean;
}

/** The conversation and its text field. Text that the user hasn't sent is lost when this view closes. */
export function AssistantConversation({ variant = "page", autoFocus = false }: AssistantConversationProps) {
  const { messages, pending, failure, send, retry, reset, confirm, confirmed } = useAssistant();
  const [text, setText] = useState("");
  // Set by a rejected question and cleared by the next accepted one. While it is true, the error
  // is worked out from the current text on each render, so it disappears as soon as "a" becomes
  // "ab", and nobody sees an error before trying to send.
  const [shouldValidate, setShouldValidate] = useState(false);
  const field = useRef<HTMLTextAreaElement>(null);
  const isPage = variant === "page";
  // A failure counts as content too, so the welcome text and suggestions don't appear above an
  // error.
  const isEmpty = messages.length === 0 && !failure;
  // A "forbidden" error locks the text field and the send button, and shows the role notice, which
  // offers no retry. The lock lasts as long as this failure is in the state, so a reset lifts it.
  const isLocked = isApiError(failure?.error) && failure.error.kind === "forbidden";
  const scrollArea = useRef<HTMLDivElement>(null);
  const isMotionAllowed = useMotionAllowed();

  // As an effect event, this reads the current values without making them dependencies. A change
  // of the motion setting or the variant alone therefore doesn't scroll.
  const scrollToEnd = useEffectEvent(() => {
    // Leaves an empty conversation at the top, where the welcome text is.
    if (isEmpty && !pending) return;
    // On the page, the message area has no overflow of its own, so scrolling it would do nothing.
    const scroller = isPage ? document.documentElement : scrollArea.current!;
    scroller.scrollTo({ top: scroller.scrollHeight, behavior: isMotionAllowed ? "smooth" : "auto" });
  });
  // Only scroll for new messages at the end. A lookup's result appears further up, where the user is already looking.
  const newestId = messages.at(-1)?.id;
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when something is added at the end
  useEffect(scrollToEnd, [newestId, pending, failure]);

  useEffect(() => {
    // Wait until the surrounding panel has stored the element that had the focus before.
    if (autoFocus) queueMicrotask(() => field.current?.focus({ preventScroll: true }));
  }, [autoFocus]);

  function submit(question: string): void {
    // Enter still gets here while an answer is pending, although the send button is disabled.
    // Returning before anything changes keeps the next question in the field.
    if (pending) return;
    const isInvalid = validateAssistantInput(question) !== undefined;
    setShouldValidate(isInvalid);
    // A rejected question stays in the field so that the user can correct it.
    if (isInvalid) return;
    send(question);
    // Also discards a draft when the question came from a suggestion.
    setText("");
    // A clicked suggestion disappears once the conversation has a message, and the focus would be
    // lost with it.
    field.current?.focus({ preventScroll: true });
  }

  /** Moves the focus to the text field, because the button disappears with the error. */
  function tryAgain(): void {
    retry();
    field.current?.focus({ preventScroll: true });
  }

  function startOver(): void {
    // Render the reset first, because the field may be disabled until then.
    flushSync(reset);
    // The button that was clicked is gone by now, because it is only shown while there are
    // messages.
    field.current?.focus({ preventScroll: true });
  }

  // Each message has its own error boundary, so one that fails to render doesn't take the rest of
  // the conversation with it. The pending and failure texts are outside the log, in a live region
  // that stays mounted while its content changes. The button for a new conversation is only
  // offered when there are messages to clear.
  return (
    <section
      aria-label="Assistant conversation"
      className={mergeClasses(
        "flex min-w-0 flex-1 flex-col",
        isPage ? "@container w-full max-w-4xl gap-5" : "min-h-0",
      )}
    >
      <div
        ref={scrollArea}
        className={mergeClasses(
          "grid flex-1 content-start gap-5",
          !isPage && "min-h-0 overflow-y-auto overscroll-contain px-4 pt-3 pb-5",
        )}
      >
        <p className="flex items-baseline gap-2 text-ink-3 text-label">
          <PlaneDot plane="amazon" essential />
          Answers come from your own data in Zanquill: your leads, products, profit and Amazon account. The
          assistant doesn't search for products to source.
        </p>
        {isEmpty ? (
          <>
            <Welcome isPage={isPage} />
            <SuggestedQuestions isPage={isPage} disabled={pending} onAsk={submit} />
          </>
        ) : (
          <div role="log">
            <ol aria-label="Conversation" className="grid gap-5">
              {messages.map((entry) => (
                <RetryErrorBoundary key={entry.id} contentName="this answer">
                  <AssistantMessageItem
                    entry={entry}
                    plane="amazon"
                    confirmed={confirmed}
                    onConfirm={(action) => confirm(entry.id, action)}
                  />
                </RetryErrorBoundary>
              ))}
            </ol>
          </div>
        )}
        <div aria-live="polite" className="empty:hidden">
          {pending && (
            <p className="flex items-center gap-2 text-copy text-ink-2">
              <LoaderCircle aria-hidden="true" className="size-3.5 animate-spin text-ink-3" />
              Looking that up…
            </p>
          )}
          {failure &&
            (isLocked ? (
              <AssistantRoleNotice />
            ) : (
              <ErrorState dataName="the answer" error={failure.error} onRetry={tryAgain} />
            ))}
        </div>
      </div>
      <Composer
        text={text}
        onTextChange={setText}
        onSubmit={() => submit(text)}
        errorMessage={shouldValidate ? validateAssistantInput(text) : undefined}
        pending={pending}
        locked={isLocked}
        onReset={messages.length > 0 ? startOver : undefined}
        fieldRef={field}
        ref={isPage ? footBarRef : panelFootRef}
        className={isPage ? "sticky bg-page pt-3 pb-4" : "shrink-0 border-rule border-t px-4 py-3"}
      />
    </section>
  );
}

/**
 * Shown with the suggested questions until there is a message or a failure. Only the heading's
 * size depends on the variant.
 */
const Welcome = ({ isPage }: { isPage: boolean }) => (
  <div className="grid max-w-[72ch] gap-1">
    <h2 className={mergeClasses("font-semibold text-ink", isPage ? "text-title" : "text-section")}>
      What would you like to know?
    </h2>
    <p className="text-copy text-ink-2">
      Answers use only data already in Zanquill. Each one shows the lookups it ran and flags any figure it
      couldn't match to your data.
    </p>
  </div>
);
