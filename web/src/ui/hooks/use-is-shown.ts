import { useEffect, useRef } from "react";

/** For an answer that comes late: is the view that asked still in front of its person? */
export function useIsShown(): () => boolean {
  const isShown = useRef(false);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  return () => isShown.current;
}
