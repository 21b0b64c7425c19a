import { lazy, Suspense, useEffect, useState } from "react";
import { ASK_AGAIN_MS } from "#core/session/recovery.ts";
import { usePathname } from "#core/session/router-hooks.ts";
import { useUnsent } from "#core/session/unsent.ts";
import { Contained } from "#ui/status/contained.tsx";
import { planHref } from "./parts/links.ts";

const UnsentPlan = lazy(async () => ({
  default: (await import("./detail/unsent-plan.tsx")).UnsentPlan,
}));

/**
 * On whatever page: units and boxes that an outage, a closed window or an ended session held back go out. An open plan
 * sends its own.
 */
export function UnsentShipments() {
  const boxes = useUnsent("boxes");
  const items = useUnsent("items");
  const path = usePathname();
  const [ids, setIds] = useState<string[]>([]);
  useEffect(() => {
    const look = () => setIds([...new Set([boxes, items].flatMap((unsent) => unsent?.ids() ?? []))]);
    look();
    const timer = setInterval(look, ASK_AGAIN_MS);
    return () => clearInterval(timer);
  }, [boxes, items]);
  const elsewhere = ids.filter((id) => planHref(id) !== path);
  return (
    <Contained silent>
      <Suspense>
        {elsewhere.map((id) => (
          <UnsentPlan key={id} id={id} />
        ))}
      </Suspense>
    </Contained>
  );
}
