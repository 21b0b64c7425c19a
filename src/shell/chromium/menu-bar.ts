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
  const allMenus = menus.map(({ label, items }): Menu => {
    const [prefix = "", rest = ""] = label.split("&");
    const letterElement = document.createElement("u");
    letterElement.textContent = rest.slice(0, 1);
    const entries = items.map((item) => {
      if (!item) return createElement("separator", "line");
      const shortcut = createElement("presentation", "keys", item.shortcut.replace("CmdOrCtrl", "Ctrl"));
      const menuItem = createElement("menuitem", "item", item.label, shortcut);
      if (item.actionIndex === null) menuItem.ariaDisabled = "true";
      else {
        menuItem.tabIndex = -1;
        actionByItem.set(menuItem, item.actionIndex);
      }
      return menuItem;
    });
    const title = createElement("menuitem", "item title", prefix, letterElement, rest.slice(1));
    title.tabIndex = -1;
    return {
      title,
      list: createElement("menu", "box list", ...entries),
      accessKey: letterElement.textContent.toLowerCase(),
    };
  });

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
  dialog.addEventListener("close", () => dialog.open || host.remove());

  /** The menu that is open. */
  let openedMenu: Menu | undefined;

  function showMenu(menu: Menu | undefined, focusTarget: HTMLElement | undefined = menu?.title) {
    openedMenu = menu;
    for (const { list } of allMenus) list.hidden = list !== menu?.list;
    focusTarget?.focus();
  }
  function openMenuBar(menu?: Menu) {
    if (!dialog.open) {
      const sheet = new CSSStyleSheet();
      sheet.replaceSync(styles);
      root.adoptedStyleSheets = [sheet];
      document.documentElement.append(host);
      dialog.showModal();
    }
    showMenu(menu, menu ? getItems(menu)[0] : allMenus[0]!.title);
  }
  const getItems = ({ list }: Menu) => [...actionByItem.keys()].filter((item) => list.contains(item));

  function activate(target: HTMLElement | undefined) {
    const menu = allMenus.find(({ title }) => title === target);
    if (menu) return showMenu(menu, getItems(menu)[0]);
    const actionIndex = target && actionByItem.get(target);
    if (actionIndex === undefined) return;
    // Close the dialog first, so that edit commands go to the field that had the focus before.
    dialog.close();
    send(JSON.stringify({ chosen: actionIndex }));
  }

  function handleMenuKey(key: string) {
    const focused = root.activeElement as HTMLElement;
    const menuIndex = allMenus.findIndex(({ title, list }) => title === focused || list.contains(focused));
    const entries = openedMenu ? getItems(openedMenu) : [];
    const itemIndex = entries.indexOf(focused);
    const getNextMenu = (step: number) => allMenus.at((menuIndex + step) % allMenus.length)!;
    const matchingMenu = allMenus.find(({ accessKey }) => accessKey === key.toLowerCase());
    if (key === "ArrowRight" || key === "ArrowLeft") {
      const menu = getNextMenu(key === "ArrowRight" ? 1 : -1);
      if (openedMenu) showMenu(menu, getItems(menu)[0]);
      else menu.title.focus();
    } else if (key === "ArrowDown" || key === "ArrowUp") {
      const isDown = key === "ArrowDown";
      if (!openedMenu) showMenu(allMenus[menuIndex], getItems(allMenus[menuIndex]!).at(isDown ? 0 : -1));
      else entries.at(isDown ? (itemIndex + 1) % entries.length : Math.max(itemIndex, 0) - 1)?.focus();
    } else if (key === "Home") (entries[0] ?? allMenus[0]!.title).focus();
    else if (key === "End") (entries.at(-1) ?? allMenus.at(-1)!.title).focus();
    else if (key === "Enter" || key === " ") activate(focused);
    else if (key === "Escape" && openedMenu) showMenu(undefined, openedMenu.title);
    else if (key === "Escape" || key === "Tab") dialog.close();
    else if (matchingMenu) openMenuBar(matchingMenu);
  }

  let isAltAlone = false;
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
    const menu = altKey && !hasModifier && allMenus.find(({ accessKey }) => accessKey === key.toLowerCase());
    // Check this before `handleMenuKey` closes the dialog. Otherwise, Enter would also submit the form behind it.
    const isHandled = Boolean(menu) || dialog.open;
    if (menu) openMenuBar(menu);
    else if (dialog.open && !hasModifier) handleMenuKey(key);
    return isHandled;
  });
  addKeyListener("keyup", ({ key }) => {
    if (key !== "Alt" || !isAltAlone) return false;
    if (dialog.open) dialog.close();
    else openMenuBar();
    return true;
  });
  // Don't open the menu if Alt was held for a click, or to switch windows.
  const resetAlt = () => {
    isAltAlone = false;
  };
  for (const type of ["pointerdown", "wheel", "blur"]) {
    addEventListener(type, resetAlt, { capture: true, passive: true });
  }

  const findTarget = (event: Event) =>
    event
      .composedPath()
      .find((node): node is HTMLElement => node instanceof HTMLElement && node.tabIndex === -1);
  dialog.addEventListener("pointermove", (event) => {
    const target = findTarget(event);
    if (!target || target === root.activeElement) return;
    const menu = allMenus.find(({ title }) => title === target);
    if (menu && openedMenu) showMenu(menu);
    else target.focus();
  });
  // Keep the text selected in the page.
  dialog.addEventListener("mousedown", (event) => event.preventDefault());
  dialog.addEventListener("click", (event) => {
    if (!event.isTrusted) return;
    if (event.target === dialog) dialog.close();
    else activate(findTarget(event));
  });
}
