import { toast } from "sonner";

/** `label` names what the text is: "SKU". */
export function copyToClipboard(text: string, label: string): void {
  navigator.clipboard?.writeText(text).then(
    () => toast.success(`${label} copied`),
    () => toast.error(`Couldn't copy the ${label.toLowerCase()}`),
  );
}
