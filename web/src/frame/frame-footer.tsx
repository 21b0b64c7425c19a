import type { ComponentType } from "react";
import type { LayoutStyle } from "#ui/layout/layouts.ts";

export interface FrameFooterProps {
  layout: LayoutStyle;
  /** The sidebar is folded to icons. */
  compact?: boolean;
}

let Registered: ComponentType<FrameFooterProps> | undefined;

/** Gives the sidebars of both layouts what they show at their foot. Called once, before anything is drawn. */
export function setFrameFooter(component: ComponentType<FrameFooterProps>): void {
  Registered = component;
}

export const FrameFooter = (props: FrameFooterProps) => (Registered ? <Registered {...props} /> : null);
