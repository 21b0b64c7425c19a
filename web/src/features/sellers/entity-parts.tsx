import { createContext, type ReactNode, use, useState } from "react";
import { StatCell, StatGrid } from "#ui/display/stat-grid.tsx";
import { PlainUnknownValue, UnknownValue } from "#ui/overlay/explain.tsx";
import { PageHeader } from "#ui/page/page-header.tsx";
import { Panel, PanelBody } from "#ui/page/panel.tsx";
import { UNKNOWN_TEXT } from "./entity-format.ts";

/** Shows the text of a `format…OrUnknown` function, with the reason if it's unknown. */
export const ValueOrUnknown = ({ v, reason }: { v: string; reason?: string }) =>
  v === UNKNOWN_TEXT ? (
    <span title={reason} className="text-ink-3">
      {v}
    </span>
  ) : (
    <span className="tabular-nums">{v}</span>
  );

/** Renders its children. If they are the "unknown" text, also makes the reason available to keyboard users. */
export const UnknownOr = ({ children, reason }: { children: ReactNode; reason?: string }) =>
  children === UNKNOWN_TEXT ? <PlainUnknownValue why={reason} /> : children;

export const TwoLineCell = ({ main, sub }: { main: ReactNode; sub?: ReactNode }) => (
  <span className="block min-w-0">
    <span className="block truncate">{main}</span>
    {(sub || sub === 0) && <span className="block truncate text-ink-3 text-meta">{sub}</span>}
  </span>
);

interface PictureProps {
  src?: string | null;
  size?: number;
}

/** Shows an image, or the first letter of `name` if there is none or it can't be loaded. */
function ImageTile({ src, name, size = 32, loading }: PictureProps & { name: string; loading?: "lazy" }) {
  const [failedSrc, setFailedSrc] = useState<string>();
  const [letter = ""] = name;
  return (
    <span
      aria-hidden="true"
      style={{ width: size, height: size, fontSize: size * 0.4 }}
      className="grid shrink-0 place-items-center overflow-hidden rounded-ctl bg-well font-semibold text-ink-2"
    >
      {src && src !== failedSrc ? (
        <img
          src={src}
          alt=""
          loading={loading}
          onError={() => setFailedSrc(src)}
          className="size-full min-h-0 object-contain"
        />
      ) : (
        letter.toUpperCase()
      )}
    </span>
  );
}

export const EntityThumb = ({ alt, ...imageProps }: PictureProps & { alt: string }) => (
  <ImageTile {...imageProps} name={alt} loading="lazy" />
);

export const EntityImage = ({ src, name, size = 56 }: PictureProps & { name: string }) => (
  <ImageTile src={src} size={size} name={name.trim() || "?"} />
);

/** The back link and the actions that a page adds to an entity's header. */
export const EntityHeaderContext = createContext<{
  back?: { href: string; label: ReactNode };
  actions?: ReactNode;
}>({});
export const useEntityHeaderContext = () => use(EntityHeaderContext);

interface EntityHeaderProps {
  name: string;
  image?: string | null;
  meta?: ReactNode;
  actions?: ReactNode;
  /** `EntityStat` elements. */
  stats?: ReactNode;
}

export function EntityHeader({ name, image, meta, actions, stats }: EntityHeaderProps) {
  const context = useEntityHeaderContext();
  return (
    <PageHeader
      variant="entity"
      back={context.back}
      media={<EntityImage src={image} name={name} />}
      title={name}
      description={meta}
      actions={
        (context.actions || actions) && (
          <>
            {context.actions}
            {actions}
          </>
        )
      }
      summary={
        stats && (
          <Panel as="div" role="group" aria-label={`${name} at a glance`}>
            <PanelBody>
              <StatGrid cols={4}>{stats}</StatGrid>
            </PanelBody>
          </Panel>
        )
      }
    />
  );
}

interface EntityStatProps {
  label: ReactNode;
  value: ReactNode;
  /** Why the value is unknown. */
  reason?: ReactNode;
  /** Explains the label. */
  hint?: ReactNode;
  /** A small line under a known value. */
  note?: ReactNode;
  size?: "sm" | "md" | "lg";
}

export function EntityStat({ value, reason, note, ...cellProps }: EntityStatProps) {
  const isKnown = (value ?? "") !== "" && value !== UNKNOWN_TEXT;
  return (
    <StatCell {...cellProps} detail={isKnown && note}>
      {isKnown ? value : <UnknownValue why={reason} />}
    </StatCell>
  );
}
