import { useEffect, useRef } from "react";

/** Returns a function that checks whether the component is still mounted. Use it when a response may arrive late. */
export function useIsMounted(): () => boolean {
  const isMounted = useRef(false);
  useEffect(() => {
    isMounted.current = true;
    return () => {
      isMounted.current = false;
    };
  }, []);
  return () => isMounted.current;
}
