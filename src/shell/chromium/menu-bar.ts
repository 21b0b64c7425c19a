/** A menu as shown in the page. "&" comes before its access key, and null is a separator. */
export interface PageMenu {
  label: string;
  items: (PageMenuItem | null)[];
}

export interface PageMenuItem {
  label: string;
  shortcut: string;
  /** The index of the item's action. Null if the item can't be clicked and only shows its shortcut. */
  actionIndex: number | null;
  /** Whether the browser handles the shortcut itself. */
  isBrowserShortcut?: boolean;
}

/**
 * Shows the application's menus over the page when the user presses Alt, or Alt and an access key. This
 * function runs in the page, so it can only use its arguments.
 */
export function installMenuBar(binding: string, menus: PageMenu[], styles: string) {
  type Menu = { title: HTMLElement; list: HTMLElement; accessKey: string };
  const send = (globalThis as unknown as Record<string, (text: string) => void>)[binding]!;
  if (window !== top || menus.length === 0) return;

  const createElement = (role: string, className: string, ...content: (string | Node)[]) => {
    const element = document.createElement("div");
    element.role = role;
    element.className = className;
    element.append(...content);
    return element;
  };
  const actionByItem = new Map<HTMLElement, number>();

  function createItem({ label, shortcut, actionIndex }: PageMenuItem) {
    const keys = createElement("presentation", "keys", shortcut.replace("CmdOrCtrl", "Ctrl"));
    const item = createElement("menuitem", "item", label, keys);
    if (actionIndex === null) {
      item.ariaDisabled = "true";
    } else {
      item.tabIndex = -1;
      actionByItem.set(item, actionIndex);
    }
    return item;
  }

  function createMenu({ label, items }: PageMenu): Menu {
    const [prefix = "", rest = ""] = label.split("&");
    const letterElement = document.createElement("u");
    letterElement.textContent = rest.slice(0, 1);
    const title = createElement("menuitem", "item title", prefix, letterElement, rest.slice(1));
    title.tabIndex = -1;
    const entries = items.map((item) => (item ? createItem(item) : createElement("separator", "line")));
    return {
      title,
      list: createElement("menu", "box list", ...entries),
      accessKey: letterElement.textContent.toLowerCase(),
    };
  }

  const allMenus = menus.map(createMenu);

  const host = document.createElement("div");
  // Isolates the menus from the page's styles.
  const root = host.attachShadow({ mode: "open" });
  const dialog = document.createElement("dialog");
  dialog.className = "box bar";
  dialog.ariaLabel = "Menu";
  dialog.role = "menubar";
  dialog.append(...allMenus.map(({ title, list }) => createElement("presentation", "menu", title, list)));
  root.append(dialog);
  // Check `open`, because this event fires late, when the menu may already be open again.
  dialog.addEventListener("close", () => {
    if (!dialog.open) host.remove();
  });

  /** The menu that is open. */
  let openedMenu: Menu | undefined;

  const getItems = ({ list }: Menu) => [...actionByItem.keys()].filter((item) => list.contains(item));
  const findMenuByTitle = (element: HTMLElement | undefined) =>
    allMenus.find(({ title }) => title === element);
  const findMenuByAccessKey = (key: string) =>
    allMenus.find(({ accessKey }) => accessKey === key.toLowerCase());

  /** Shows this menu and hides the others. */
  function showMenu(menu: Menu | undefined) {
    openedMenu = menu;
    for (const { list } of allMenus) list.hidden = list !== menu?.list;
  }

  const hideMenus = () => showMenu(undefined);

  function openMenu(menu: Menu) {
    showMenu(menu);
    const firstItem = getItems(menu)[0] ?? menu.title;
    firstItem.focus();
  }

  function showMenuBar() {
    if (dialog.open) return;
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(styles);
    root.adoptedStyleSheets = [sheet];
    document.documentElement.append(host);
    dialog.showModal();
  }

  function activate(target: HTMLElement | undefined) {
    const menu = findMenuByTitle(target);
    if (menu) return openMenu(menu);
    const actionIndex = target && actionByItem.get(target);
    if (actionIndex === undefined) return;
    // Close the dialog first, so that edit commands go to the field that had the focus before.
    dialog.close();
    send(JSON.stringify({ menuAction: actionIndex }));
  }

  const getFocusedElement = () => root.activeElement as HTMLElement;
  const getFocusedMenuIndex = () =>
    allMenus.findIndex(
      ({ title, list }) => title === root.activeElement || list.contains(root.activeElement),
    );

  function moveToMenu(step: 1 | -1) {
    const menu = allMenus.at((getFocusedMenuIndex() + step) % allMenus.length)!;
    if (openedMenu) openMenu(menu);
    else menu.title.focus();
  }

  function moveToItem(step: 1 | -1) {
    const menu = openedMenu ?? allMenus[getFocusedMenuIndex()]!;
    const items = getItems(menu);
    const index = items.indexOf(getFocusedElement());
    // Before the first item comes the last one, which is `at(-1)`.
    const nextIndex = step === 1 ? (index + 1) % items.length : Math.max(index, 0) - 1;
    showMenu(menu);
    items.at(nextIndex)?.focus();
  }

  function leaveMenu() {
    if (!openedMenu) return dialog.close();
    openedMenu.title.focus();
    hideMenus();
  }

  function handleMenuKey(key: string) {
    const focusableElements = openedMenu ? getItems(openedMenu) : allMenus.map(({ title }) => title);
    const matchingMenu = findMenuByAccessKey(key);
    if (key === "ArrowRight") moveToMenu(1);
    else if (key === "ArrowLeft") moveToMenu(-1);
    else if (key === "ArrowDown") moveToItem(1);
    else if (key === "ArrowUp") moveToItem(-1);
    else if (key === "Home") focusableElements[0]?.focus();
    else if (key === "End") focusableElements.at(-1)?.focus();
    else if (key === "Enter" || key === " ") activate(getFocusedElement());
    else if (key === "Escape") leaveMenu();
    else if (key === "Tab") dialog.close();
    else if (matchingMenu) openMenu(matchingMenu);
  }

  /** Whether Alt has been pressed, and nothing else since then. */
  let isAltAlone = false;

  /** The page doesn't receive a key press if the handler returns true. */
  const addKeyListener = (type: "keydown" | "keyup", handler: (event: KeyboardEvent) => boolean) =>
    addEventListener(
      type,
      (event) => {
        // Ignore events from scripts, which could otherwise choose "Paste" to read the clipboard.
        if (!event.isTrusted || !handler(event)) return;
        event.preventDefault();
        event.stopImmediatePropagation();
      },
      { capture: true },
    );
  addKeyListener("keydown", ({ key, repeat, altKey, ctrlKey, metaKey, shiftKey }) => {
    isAltAlone = key === "Alt" && !repeat;
    if (key === "Alt") return false;
    const hasModifier = ctrlKey || metaKey || shiftKey;
    const menu = altKey && !hasModifier ? findMenuByAccessKey(key) : undefined;
    if (menu) {
      showMenuBar();
      openMenu(menu);
      return true;
    }
    if (!dialog.open) return false;
    if (!hasModifier) handleMenuKey(key);
    // Return true even if this has closed the dialog. Otherwise, Enter would also submit the form behind it.
    return true;
  });
  addKeyListener("keyup", ({ key }) => {
    if (key !== "Alt" || !isAltAlone) return false;
    if (dialog.open) {
      dialog.close();
    } else {
      showMenuBar();
      hideMenus();
      allMenus[0]!.title.focus();
    }
    return true;
  });
  // Don't open the menu if Alt was held for a click, or to switch windows.
  const resetAlt = () => {
    isAltAlone = false;
  };
  for (const type of ["pointerdown", "wheel", "blur"]) {
    addEventListener(type, resetAlt, { capture: true, passive: true });
  }

  /** Returns the menu's title or the item under the pointer, even if the pointer is over the item's shortcut. */
  const findTarget = ({ target }: Event) =>
    (target as Element).closest<HTMLElement>("[tabindex]") ?? undefined;
  dialog.addEventListener("pointermove", (event) => {
    const target = findTarget(event);
    if (!target || target === root.activeElement) return;
    const menu = findMenuByTitle(target);
    if (menu && openedMenu) showMenu(menu);
    target.focus();
  });
  // Keep the text selected in the page.
  dialog.addEventListener("mousedown", (event) => event.preventDefault());
  dialog.addEventListener("click", (event) => {
    if (!event.isTrusted) return;
    if (event.target === dialog) dialog.close();
    else activate(findTarget(event));
  });
}
