/**
 * Turns combinations such as "mod+K" into labels for the user's platform. The platform is read
 * from the first non-empty value of userAgentData, navigator.platform and the user agent, and
 * counts as not Apple where there is no navigator. That result is only the default for isApple, so
 * callers can ask for either form.
 */
export function isApplePlatform(): boolean {
  if (typeof navigator === "undefined") return false;
  const { userAgentData } = navigator as Navigator & { userAgentData?: { platform?: string } };
  return /mac|iphone|ipad|ipod/i.test(userAgentData?.platform || navigator.platform || navigator.userAgent);
}

export const modKeyLabel = (isApple = isApplePlatform()): string => (isApple ? "⌘" : "Ctrl");

/** Formats a combination such as "mod+K" for the user's platform. */
export function formatKeyCombo(combo: string, isApple = isApplePlatform()): string {
  const parts = combo.split("+").map((part) => part.trim());
  // Without a plus sign, the text is returned unchanged: "k" stays "k", although "mod+k" becomes
  // "Ctrl+K".
  if (parts.length === 1) return combo;
  const modifiers: Record<string, string> = {
    mod: modKeyLabel(isApple),
    shift: isApple ? "⇧" : "Shift",
    alt: isApple ? "⌥" : "Alt",
  };
  // Modifiers are looked up regardless of case, single characters become capitals, and longer
  // names such as "PgUp" keep their spelling.
  return parts
    .map((part) => modifiers[part.toLowerCase()] ?? (part.length === 1 ? part.toUpperCase() : part))
    .join(isApple ? "" : "+");
}
