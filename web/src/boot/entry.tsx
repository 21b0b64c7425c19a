/*
 * Starts the web app in the window. Appearance, click filter, API transport and session are set up
 * before the first render, so that no component runs without them. Host navigation and the
 * rendered root share one router.
 */
import "#ui/styles/app.css";
import { createRoot } from "react-dom/client";
import { setApiFetch } from "#core/api/client.ts";
import { bridgeFetch } from "#core/api/transport.ts";
import { followHostSession } from "#core/session/session-store.ts";
import { initializeAppearance } from "#ui/layout/store.ts";
import { AppRoot } from "./app-root.tsx";
import { blockAccidentalClicks } from "./double-clicks.ts";
import { followHostNavigation } from "./host-navigation.ts";
import { createAppRouter } from "./router.tsx";

const router = createAppRouter();

initializeAppearance();
blockAccidentalClicks();
setApiFetch(bridgeFetch);
followHostSession();
followHostNavigation((address) => router.navigate(address));
createRoot(document.getElementById("root")!).render(<AppRoot router={router} />);
