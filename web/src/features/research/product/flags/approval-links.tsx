/*
 * Renders links that open in a new tab and says so in hidden text, because screen readers skip the
 * icon. Without links it renders nothing, and each `href` must be unique because it is the key.
 */
import { ExternalLink } from "lucide-react";
import { Button } from "#ui/controls/button.tsx";

export const ApprovalLinks = ({ links }: { links: readonly { href: string; label: string }[] }) =>
  links.length > 0 && (
    <p className="flex flex-wrap gap-x-5 gap-y-1">
      {links.map(({ href, label }) => (
        <Button key={href} asChild variant="link">
          <a href={href} target="_blank" rel="noopener noreferrer">
            {label}
            <ExternalLink aria-hidden="true" />
            <span className="sr-only">(opens in a new tab)</span>
          </a>
        </Button>
      ))}
    </p>
  );
