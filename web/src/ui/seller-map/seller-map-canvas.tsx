/*
 * Draws the land and one marker per place as SVG, with an HTML tooltip on top. The canvas keeps
 * only the key of the marker being shown; markers report pointer and focus events to it, and it
 * looks the marker up in the current layout. Positions and radii arrive ready in the geometry's
 * units, so the layout must have been made from the same geometry. Line widths are shares of the
 * map's width, which makes them look alike in views with different units.
 */
import "./seller-map.css";
import { useId, useState } from "react";
import { mergeClasses } from "../merge-classes.ts";
import {
  getLargestValue,
  type SellerMapGeometry,
  type SellerMapLayout,
  type SellerMarker,
} from "./markers.ts";
import { SELLER_LAYER_LABELS, type SellerLayer, sellerCountText } from "./seller-locations.ts";

interface SellerMapCanvasProps {
  geometry: SellerMapGeometry;
  layout: SellerMapLayout;
  label: string;
}

/** The map with its markers. Hovering over a marker or focusing it shows its counts. */
export function SellerMapCanvas({ geometry, layout, label }: SellerMapCanvasProps) {
  // Holds the key, not the marker, so the tooltip shows current counts after the layout changes
  // and disappears if the place is gone.
  const [shownKey, setShownKey] = useState<string | null>(null);
  const shownMarker = layout.markers.find(({ key }) => key === shownKey);
  const { width, height } = geometry;
  // The tooltip is an HTML element beside the SVG, so its position is passed as fractions, which
  // hold at any rendered size. Visible overflow keeps markers at the edge from being cut off.
  return (
    <div className="relative">
      <svg
        viewBox={`0 0 ${width} ${height}`}
        role="group"
        aria-label={label}
        className="block h-auto w-full overflow-visible"
        onPointerLeave={() => setShownKey(null)}
      >
        <Land geometry={geometry} />
        {layout.markers.map((marker, index) => (
          <Marker
            key={marker.key}
            marker={marker}
            index={index}
            mapWidth={width}
            onShow={() => setShownKey(marker.key)}
            onHide={() => setShownKey(null)}
          />
        ))}
      </svg>
      {shownMarker && (
        <MarkerTooltip marker={shownMarker} x={shownMarker.x / width} y={shownMarker.y / height} />
      )}
    </div>
  );
}

function Land({ geometry: { dots, dotSize, land, borders } }: Pick<SellerMapCanvasProps, "geometry">) {
  // Pattern ids are shared by the whole page, so two maps with a fixed id could pick up each
  // other's pattern.
  const pattern = useId();
  return (
    <>
      {dots && (
        <path
          d={dots}
          strokeWidth={dotSize}
          // Dashes of zero length with round caps are dots.
          strokeLinecap="round"
          strokeDasharray="0 1"
          className="fill-none stroke-line-2"
        />
      )}
      {land && (
        <>
          <pattern id={pattern} width={6} height={6} patternUnits="userSpaceOnUse">
            <circle cx={3} cy={3} r={1.15} className="fill-line-2" />
          </pattern>
          <path d={land} fill={`url(#${pattern})`} />
        </>
      )}
      {borders && <path d={borders} strokeWidth={1} className="fill-none stroke-line" />}
    </>
  );
}

/**
 * Object.entries types its keys as plain strings, hence the cast. Only layers with an entry for
 * this place are listed.
 */
const getLayerCounts = ({ counts }: SellerMarker) => Object.entries(counts) as [SellerLayer, number][];

interface MarkerProps {
  marker: SellerMarker;
  /** The marker's position in the list, which starts with the largest. */
  index: number;
  mapWidth: number;
  onShow: () => void;
  /**
   * Called on blur only. When the pointer leaves a marker, its tooltip stays until another marker
   * is entered or the pointer leaves the whole map.
   */
  onHide: () => void;
}

function Marker({ marker, index, mapWidth, onShow, onHide }: MarkerProps) {
  const { name, radius, counts } = marker;
  const center = { cx: marker.x, cy: marker.y };
  // The circles share one center, so the larger radius is the marker's outer edge, from which the
  // pulse, the pointer area and the focus ring are sized.
  const outerRadius = getLargestValue(radius);
  // About 2.1 units on a map 975 wide, and 0.6 on one 267 wide.
  const lineWidth = 0.0022 * mapWidth;
  /** The area that reacts to the pointer is larger than the marker. */
  const pointerRadius = Math.max(1.6 * outerRadius, 0.012 * mapWidth);
  // These texts form the accessible name, such as "Texas, US: 7 sellers (Live offers)".
  const countTexts = getLayerCounts(marker).map(
    ([layer, count]) => `${sellerCountText(count)} (${SELLER_LAYER_LABELS[layer]})`,
  );
  // Later circles are drawn over earlier ones. The keepa ring follows the amazon disc and has no
  // fill, so both remain visible. The pointer area is filled with a transparent color because a
  // circle with no fill wouldn't react to the pointer inside. The pulse starts 60 ms later for
  // each marker, up to 720 ms from the thirteenth on.
  return (
    // biome-ignore lint/a11y/noInteractiveElementToNoninteractiveRole: focusing it shows the same as hovering
    <g
      role="img"
      aria-label={`${name}: ${countTexts.join(", ")}`}
      tabIndex={0}
      className="group outline-none"
      onPointerEnter={onShow}
      onFocus={onShow}
      onBlur={onHide}
    >
      <circle
        {...center}
        r={outerRadius}
        className={mergeClasses("seller-map-pulse", counts.amazon ? "fill-info" : "fill-notable")}
        style={{ animationDelay: `${Math.min(index, 12) * 60}ms` }}
      />
      <circle {...center} r={pointerRadius} className="fill-transparent" />
      {radius.amazon && (
        <circle {...center} r={radius.amazon} strokeWidth={lineWidth} className="fill-info stroke-panel" />
      )}
      {radius.keepa && (
        <circle
          {...center}
          r={radius.keepa}
          strokeWidth={1.6 * lineWidth}
          className="fill-none stroke-notable"
        />
      )}
      <circle
        {...center}
        r={outerRadius + 3 * lineWidth}
        strokeWidth={1.2 * lineWidth}
        className="hidden fill-none stroke-focus group-focus-visible:inline"
      />
    </g>
  );
}

/**
 * The fractions become percentages of the wrapper around the SVG. At x = 0.8 the tooltip extends
 * to the left of the marker, at 0.5 it is centered, and at 0.1 it extends to the right.
 */
interface MarkerTooltipProps {
  marker: SellerMarker;
  /** The marker's position, as a fraction of the map's width and height. */
  x: number;
  /**
   * The tooltip's bottom edge sits 10 pixels above this point.
   */
  y: number;
}

/** Hidden from screen readers, because the marker's name says the same. */
const MarkerTooltip = ({ marker, x, y }: MarkerTooltipProps) => (
  <div
    aria-hidden="true"
    style={{ left: `${100 * x}%`, top: `calc(${100 * y}% - 10px)` }}
    className={mergeClasses(
      "pointer-events-none absolute z-10 w-max max-w-60 -translate-y-full rounded-ctl px-2.5 py-1.5 text-small shadow-pop",
      "sleek:bg-raised sleek:text-ink sleek:inset-ring sleek:inset-ring-float-edge aura:bg-ink aura:text-panel",
      // Near the edges, the tooltip extends toward the middle of the map.
      x > 0.7 && "-translate-x-full",
      x >= 0.3 && x <= 0.7 && "-translate-x-1/2",
    )}
  >
    <p className="font-medium">{marker.name}</p>
    {getLayerCounts(marker).map(([layer, count]) => (
      <p key={layer} className="opacity-75">
        {sellerCountText(count)} · {SELLER_LAYER_LABELS[layer]}
      </p>
    ))}
  </div>
);
