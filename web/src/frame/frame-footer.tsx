import type { ComponentType } from "react";

interface FrameFooterProps {
  placement: "sleek-panel" | "sleek-rail" | "aura-foot" | "aura-rail";
}

let Registered: ComponentType<FrameFooterProps> | undefined;

/** Gives the sidebars of both layouts what they show at their foot. Called once, before anything is drawn. */
export function setFrameFooter(component: ComponentType<FrameFooterProps>): void {
  Registered = component;
}

export const FrameFooter = (props: FrameFooterProps) => (Registered ? <Registered {...props} /> : null);
