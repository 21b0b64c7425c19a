/** Where room is short, columns move together and headings wrap: a table that scrolls sideways loses its sticky head. */
export const FIGURE_TABLE =
  "@max-[70rem]/table:[--cell-x:6px] @max-[70rem]/table:[&_th_span]:whitespace-normal [&_th_span]:text-right [&_th_span]:leading-tight";
