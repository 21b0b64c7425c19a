import { useEffect, useState } from "react";

/** Loads a module while the window is idle, or immediately if it is needed earlier. */
export function usePreloadedModule<Module extends object>(
  load: () => Promise<Module>,
  isNeeded: boolean,
): Module | undefined {
  const [module, setModule] = useState<Module>();
  useEffect(() => {
    if (module) return;
    const loadModule = async () => setModule(await load());
    if (isNeeded) {
      loadModule();
      return;
    }
    const callbackId = requestIdleCallback(loadModule, { timeout: 2000 });
    return () => cancelIdleCallback(callbackId);
  }, [load, module, isNeeded]);
  return module;
}
