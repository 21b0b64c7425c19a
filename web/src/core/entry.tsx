/*
 * Starts the app: it gives the API client its transport, begins to follow the host's session and
 * navigation, and renders last, so that the first components to make requests find all of this in
 * place.
 */
import "#ui/styles/app.css";
import { createRoot } from "react-dom/client";
import { markDocument } from "#ui/layout/store.ts";
import { setApiFetch } from "./api/client.ts";
import { bridgeFetch } from "./api/transport.ts";
import { AppRoot } from "./boot/app-root.tsx";
import { followHostNavigation } from "./boot/host-navigation.ts";
import { createAppRouter } from "./boot/router.tsx";
import { followHostSession } from "./session/session-store.ts";

const router = createAppRouter();

markDocument();
setApiFetch(bridgeFetch);
followHostSession();
followHostNavigation((address) => router.navigate(address));
createRoot(document.getElementById("root")!).render(<AppRoot router={router} />);
