import { useEffect, useRef } from "react";
import { clamp } from "#shared/arithmetic.ts";
import { mergeClasses } from "../merge-classes.ts";

interface GlowingEffectProps {
  /** The blur of the light, in pixels. */
  blur?: number;
  /**
   * The radius of the area around the center where the pointer has no effect, as a fraction of half the
   * smaller side.
   */
  inactiveZone?: number;
  /** How far outside the box the pointer still has an effect, in pixels. */
  proximity?: number;
  /** How far the light reaches on each side of the pointer, in degrees. */
  spread?: number;
  /** Whether the light is visible before the pointer moves. */
  glow?: boolean;
  /** How long the light takes to turn toward the pointer, in seconds. */
  movementDuration?: number;
  borderWidth?: number;
  disabled?: boolean;
  className?: string;
}

const COLORS = ["#e78a53", "#fbcb97", "#5f8787", "#3fa36b"].map(
  (fallback, index) => `var(--zanquill-glow-${index + 1}, ${fallback})`,
);
const GRADIENT = [
  ...["10% 10%", "90% 20%", "85% 90%", "15% 85%"].map(
    (position, index) => `radial-gradient(circle at ${position}, ${COLORS[index]} 0%, transparent 22%)`,
  ),
  `repeating-conic-gradient(from 236.84deg, ${[...COLORS, COLORS[0]]
    .map((color, index) => `${color} ${index * 5}%`)
    .join(", ")})`,
].join(", ");

/** A mask that only shows an arc of the border, fading out at both ends. */
const ARC_MASK =
  "conic-gradient(from calc((var(--glow-angle) - var(--glow-spread)) * 1deg), transparent, black calc(var(--glow-spread) * 1deg), transparent calc(var(--glow-spread) * 2deg))";

/** A light that follows the pointer on the border of the surrounding box. The box must be positioned. */
export function GlowingEffect({
  blur = 0,
  spread = 20,
  glow = false,
  borderWidth = 1,
  disabled = false,
  inactiveZone = 0.7,
  proximity = 0,
  movementDuration = 2,
  className,
}: GlowingEffectProps) {
  const ref = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (disabled || !ref.current) return;
    return followPointer(ref.current, { inactiveZone, proximity, movementDuration });
  }, [disabled, inactiveZone, proximity, movementDuration]);

  if (disabled) return null;
  return (
    <div
      ref={ref}
      data-glowing-effect=""
      aria-hidden="true"
      className={mergeClasses("pointer-events-none absolute inset-0 rounded-[inherit]", className)}
      style={{
        "--glow-angle": 0,
        "--glow-lit": glow ? 1 : 0,
        "--glow-spread": spread,
        filter: blur > 0 ? `blur(${blur}px)` : undefined,
      }}
    >
      <div
        className="absolute rounded-[inherit] transition-opacity duration-300"
        style={{ inset: -borderWidth, opacity: "var(--glow-lit)", mask: ARC_MASK }}
      >
        <div
          className="size-full rounded-[inherit]"
          style={{
            border: `${borderWidth}px solid transparent`,
            background: `${GRADIENT} border-box`,
            mask: "linear-gradient(black, black) padding-box exclude, linear-gradient(black, black)",
          }}
        />
      </div>
    </div>
  );
}

type FollowPointerOptions = Required<
  Pick<GlowingEffectProps, "inactiveZone" | "proximity" | "movementDuration">
>;

/**
 * Turns the light toward the pointer. Sets the CSS properties directly, so that React doesn't rerender on every pointer
 * move.
 */
function followPointer(
  element: HTMLElement,
  { inactiveZone, proximity, movementDuration }: FollowPointerOptions,
) {
  if (matchMedia("(prefers-reduced-motion: reduce), (pointer: coarse)").matches) return;
  const pointer = { x: 0, y: 0 };
  let angle = 0;
  let updateFrame = 0;
  let turnFrame = 0;

  const turnTo = (targetAngle: number) => {
    cancelAnimationFrame(turnFrame);
    const startAngle = angle;
    const shortestRotation = ((((targetAngle - startAngle) % 360) + 540) % 360) - 180;
    const startTime = performance.now();
    const animate = (now: number) => {
      const progress = clamp((now - startTime) / (movementDuration * 1000), 0, 1);
      const easedProgress = 1 - (1 - progress) ** 4;
      angle = startAngle + shortestRotation * easedProgress;
      element.style.setProperty("--glow-angle", String(angle));
      if (progress < 1) turnFrame = requestAnimationFrame(animate);
    };
    turnFrame = requestAnimationFrame(animate);
  };

  const updateLight = () => {
    const { left, top, width, height } = element.getBoundingClientRect();
    const x = pointer.x - (left + width / 2);
    const y = pointer.y - (top + height / 2);
    const isInactive = Math.hypot(x, y) < (inactiveZone * Math.min(width, height)) / 2;
    const isNear = Math.abs(x) < width / 2 + proximity && Math.abs(y) < height / 2 + proximity;
    const isLit = isNear && !isInactive;
    element.style.setProperty("--glow-lit", isLit ? "1" : "0");
    if (isLit) turnTo((Math.atan2(y, x) * 180) / Math.PI + 90);
  };

  const scheduleUpdate = () => {
    cancelAnimationFrame(updateFrame);
    updateFrame = requestAnimationFrame(updateLight);
  };
  const handlePointerMove = ({ clientX, clientY }: PointerEvent) => {
    pointer.x = clientX;
    pointer.y = clientY;
    scheduleUpdate();
  };
  window.addEventListener("scroll", scheduleUpdate, { passive: true });
  document.body.addEventListener("pointermove", handlePointerMove, { passive: true });
  return () => {
    cancelAnimationFrame(updateFrame);
    cancelAnimationFrame(turnFrame);
    window.removeEventListener("scroll", scheduleUpdate);
    document.body.removeEventListener("pointermove", handlePointerMove);
  };
}
