/** Splits a title before its last words, if they have at most 11 characters and no comma. */
const TITLE_PARTS_PATTERN = /^(.*?)(\s[^,]{1,11})?$/s;

/**
 * A product's title on a single line, with a tooltip. A long title is truncated before its last words, because these
 * often name the size or color. Both parts are pseudo-elements, because two elements would be copied as two lines.
 */
export function OneLineTitle({ children: title }: { children: string }) {
  const [, start, end] = TITLE_PARTS_PATTERN.exec(title) ?? [];
  return (
    <span
      title={title}
      data-start={start}
      data-end={end}
      className="relative flex w-fit max-w-full overflow-hidden before:truncate before:content-[attr(data-start)_/_''] after:whitespace-pre after:content-[attr(data-end)_/_'']"
    >
      <span className="absolute inset-0 whitespace-nowrap text-transparent forced-color-adjust-none">
        {title}
      </span>
    </span>
  );
}
