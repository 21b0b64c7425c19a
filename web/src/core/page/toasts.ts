import { toast } from "sonner";

let persistent = false;

/** Error toasts stay until they are closed, unless the caller gives a time. The same words stand there once. */
export function persistErrorToasts(): void {
  if (persistent) return;
  persistent = true;
  const show = toast.error;
  toast.error = (message, options) =>
    show(message, {
      id: `error:${message}:${options?.description}`,
      duration: Number.POSITIVE_INFINITY,
      ...options,
    });
}

/** For the one message that outlives its workspace or session, because it tells how that ended. */
export const FAREWELL = { id: "farewell" };
