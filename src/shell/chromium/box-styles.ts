import type { BoxTheme } from "../contract.ts";

/** The styles of menus and dialogs that the shell draws over a page. */
export const buildBoxStyles = (theme: BoxTheme) => `
  .box {
    box-sizing: border-box;
    margin: 0;
    border: 1px solid ${theme.border};
    border-radius: ${theme.menuRadius};
    padding: 4px;
    background: ${theme.background};
    box-shadow: 0 16px 40px -12px rgb(0 0 0 / 0.45);
    color: ${theme.text};
    font: 13px/1.5 ${theme.font};
    cursor: default;
    user-select: none;
  }
  .item {
    display: flex;
    justify-content: space-between;
    gap: 32px;
    border-radius: calc(${theme.menuRadius} - 4px);
    padding: 4px 8px;
    outline: none;
    white-space: pre;
  }
  .item:focus, .item.marked { background: ${theme.hover}; }
  .item[aria-disabled] { opacity: 0.6; }
  .keys { color: ${theme.mutedText}; }
  .line { margin: 4px; border-top: 1px solid ${theme.border}; }
  .bar { top: 0; left: 0; max-width: none; max-height: none; overflow: visible; border-top-left-radius: 0; }
  .bar[open] { display: flex; }
  .bar::backdrop { background: none; }
  .title { display: block; }
  .menu { position: relative; }
  .list { position: absolute; top: calc(100% + 5px); left: 0; min-width: 192px; }
  .list[hidden] { display: none; }
  .question {
    margin: auto;
    border-radius: ${theme.dialogRadius};
    padding: 20px;
    width: 440px;
    max-width: calc(100vw - 32px);
  }
  .question::backdrop { background: rgb(0 0 0 / 0.5); }
  h1 { margin: 0 0 6px; font-size: 15px; font-weight: 600; }
  p { margin: 0; color: ${theme.mutedText}; white-space: pre-line; }
  form { display: flex; justify-content: flex-end; gap: 8px; margin: 20px 0 0; }
  button {
    border: 0;
    border-radius: ${theme.buttonRadius};
    padding: 0 12px;
    height: 32px;
    background: ${theme.hover};
    color: inherit;
    font: inherit;
    font-weight: 500;
  }
  button.main { background: ${theme.accent}; color: ${theme.accentText}; }
  button:focus-visible { outline: 2px solid ${theme.focusRing}; outline-offset: 2px; }
`;
