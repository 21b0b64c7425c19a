import { DismissableLayer } from "radix-ui/internal";
import { useEffect, useState } from "react";
import { Toaster as Sonner, toast } from "sonner";
import { DELETION_TOAST } from "#core/page/toasts.ts";
import { sessionStore } from "#core/session/session-store.ts";
import { buttonVariants } from "#ui/controls/button.tsx";
import { useThemeSetting } from "#ui/layout/store.ts";
import { messageContainerRef } from "#ui/page/window-foot.ts";

function dismissToasts(): void {
  for (const { id } of toast.getToasts()) if (id !== DELETION_TOAST.id) toast.dismiss(id);
}

/** Shows toasts. Clicking a toast doesn't close the dialog below it. */
export function Toaster() {
  const { resolvedTheme } = useThemeSetting();
  const { generation } = sessionStore.use();
  const [hasFocus, setHasFocus] = useState(false);
  // A toast belongs to the user and the workspace in which it appeared.
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when the session or the workspace changes
  useEffect(() => dismissToasts, [generation]);
  return (
    <DismissableLayer.Branch
      ref={messageContainerRef}
      className="pointer-events-auto"
      onFocus={({ target }) => setHasFocus(target.matches(":focus-visible"))}
      onBlur={() => setHasFocus(false)}
      // Keep the focus out of the toast. Otherwise, closing the toast would move the focus while the user is typing
      // elsewhere.
      onMouseDown={(event) => {
        if ((event.target as Element).closest("button")) event.preventDefault();
        else (document.activeElement as HTMLElement | null)?.blur();
      }}
    >
      <Sonner
        theme={resolvedTheme}
        position="bottom-right"
        offset={{ right: 24, bottom: "max(24px, var(--foot-clear, 0px) + 12px)" }}
        // Expand the toasts while one has the focus, because the Tab key also reaches those behind the newest one.
        expand={hasFocus}
        visibleToasts={3}
        duration={4000}
        closeButton
        className="font-sans!"
        icons={{ success: null, error: null, warning: null, info: null }}
        toastOptions={{
          unstyled: true,
          classNames: {
            toast:
              "group flex w-(--width) items-start gap-3 rounded-menu bg-raised p-3.5 pr-9 text-copy text-ink shadow-pop inset-ring inset-ring-float-edge aura:p-4 aura:pr-10",
            content: "grid min-w-0 flex-1 gap-0.5",
            title: "font-medium group-data-[type=error]:text-negative",
            description: "text-ink-2 text-label",
            closeButton:
              "absolute top-3 right-2.5 grid size-6 place-items-center rounded-tag bg-transparent! text-ink-3! hover:bg-hover! hover:text-ink! aura:top-3.5 [&_svg]:size-3.5",
            actionButton: buttonVariants({ variant: "link" }),
            cancelButton: "shrink-0 text-ink-3 text-label hover:text-ink",
          },
        }}
      />
    </DismissableLayer.Branch>
  );
}
