/*
 * Warns that Discord lacks a webhook; callers can pass role "alert" to have screen readers
 * announce it.
 */
import { Link } from "#ui/controls/link.tsx";

export const DiscordMissingNote = ({ role }: { role?: "alert" }) => (
  <p role={role} className="text-label text-warning">
    Discord isn't connected yet:{" "}
    <Link href="/integrations" className="underline underline-offset-3">
      add a webhook on the Integrations page
    </Link>{" "}
    or untick Discord.
  </p>
);
