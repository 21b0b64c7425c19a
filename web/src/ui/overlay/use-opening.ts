import { useLayoutEffect, useRef, useState } from "react";

/** What a dialog was opened with: behind it the page goes on, and shows what nobody has seen yet. */
export function useOpenedWith<Seen>(isOpen: boolean, seen: Seen): Seen {
  const [opened, setOpened] = useState({ isOpen, seen });
  if (opened.isOpen !== isOpen) setOpened({ isOpen, seen });
  return opened.seen;
}

/**
 * For answers that may come late: `rememberOpening()` gives a question that is true for as long as the dialog is in
 * the same opening as now.
 */
export function useOpening(isOpen: boolean): () => () => boolean {
  const opening = useRef<object>(null);
  useLayoutEffect(() => {
    if (isOpen) opening.current = {};
    return () => {
      opening.current = null;
    };
  }, [isOpen]);
  return () => {
    const remembered = opening.current;
    return () => remembered !== null && opening.current === remembered;
  };
}
