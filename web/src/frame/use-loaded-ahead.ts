import { useEffect, useState } from "react";

/** Loads a module while the window is idle, or immediately if it is needed earlier. */
export function useLoadedAhead<Module extends object>(
  load: () => Promise<Module>,
  isWanted: boolean,
): Module | undefined {
  const [loaded, setLoaded] = useState<Module>();
  useEffect(() => {
    if (loaded) return;
    const start = async () => setLoaded(await load());
    if (isWanted) {
      start();
      return;
    }
    const idle = requestIdleCallback(start, { timeout: 2000 });
    return () => cancelIdleCallback(idle);
  }, [load, loaded, isWanted]);
  return loaded;
}
