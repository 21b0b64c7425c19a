import { Bell } from "lucide-react";
import { Button } from "#ui/button.tsx";
import { Link } from "#ui/link.tsx";

/** Unread notifications of both planes; null while neither is known. */
export const useUnreadNotificationCount = (): number | null => null;

export const NotificationBell = () => (
  <Button asChild variant="plain" size="icon">
    <Link href="/notifications" aria-label="Notifications">
      <Bell aria-hidden="true" />
    </Link>
  </Button>
);
