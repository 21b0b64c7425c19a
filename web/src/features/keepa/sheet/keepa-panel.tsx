import type { ComponentProps } from "react";
import { Panel } from "#ui/page/panel.tsx";

/** A section of the sheet. `id` is the ID of its title. */
export const KeepaPanel = ({ id, ...props }: ComponentProps<typeof Panel>) => (
  <Panel titleId={id} headingAs="h3" bodyClassName="flex flex-col gap-4" {...props} />
);
