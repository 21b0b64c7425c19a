import { useLayoutEffect, useRef } from "react";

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
