/** The last words, with the space before them: at most 12 characters, and nothing before the last comma. */
const PARTS = /^(.*?)(\s[^,]{1,11})?$/s;

/**
 * A product's title on one line, with a tooltip. Too long, it is cut before its last words, which tell sizes and colours
 * apart. Both parts are only drawn: as two elements, the title would be copied as two lines.
 */
export function OneLineTitle({ children: title }: { children: string }) {
  const [, start, end] = PARTS.exec(title) ?? [];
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
