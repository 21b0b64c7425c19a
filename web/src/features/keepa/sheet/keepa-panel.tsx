import type { ComponentProps } from "react";
import { Panel } from "#ui/page/panel.tsx";

/** A block of the sheet. Its `id` is that of its title. */
export const KeepaPanel = ({ id, ...panel }: ComponentProps<typeof Panel>) => (
  <Panel titleId={id} headingAs="h3" bodyClassName="flex flex-col gap-4" {...panel} />
);
