/*
 * Gives the listing pages a common header with a link to the SKU formats, above the page's own
 * content.
 */
import { Tags } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { usePathname } from "#core/page/router-hooks.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { PageHeader } from "#ui/page/page-header.tsx";

export const SKU_FORMATS_PATH = "/settings/sku-formats";

export const ButtonRow = ({ children }: { children: ReactNode }) => (
  <div className="flex flex-wrap items-center gap-2">{children}</div>
);

/**
 * The prop types are taken from `PageHeader`, so they follow its changes. `description` and
 * `actions` are passed on under other names; the remaining header props go through unchanged.
 */
interface FrameProps
  extends Pick<
    ComponentProps<typeof PageHeader>,
    "title" | "description" | "actions" | "primaryAction" | "tabs"
  > {
  children: ReactNode;
}

export function ListingsPageFrame({ description, actions, children, ...header }: FrameProps) {
  // Only an exact match counts as the list. Paths below it, such as "/listings/new", get the link
  // back.
  const isList = usePathname() === "/listings";
  return (
    <>
      <PageHeader
        {...header}
        about={description}
        back={isList ? undefined : { href: "/listings", label: "All listings" }}
        secondaryActions={
          <>
            {actions}
            <LinkButton href={SKU_FORMATS_PATH} variant="ghost">
              <Tags aria-hidden="true" />
              SKU formats
            </LinkButton>
          </>
        }
      />
      {children}
    </>
  );
}
