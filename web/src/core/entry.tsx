import "@fontsource-variable/inter";
import "#ui/styles/app.css";
import { createRoot } from "react-dom/client";
import { markDocument } from "#ui/layout/store.ts";
import { setApiFetch } from "./api/client.ts";
import { bridgeFetch } from "./api/transport.ts";
import { AppRoot } from "./boot/app-root.tsx";
import { followHostSession } from "./session/session-store.ts";

markDocument();
setApiFetch(bridgeFetch);
followHostSession();
createRoot(document.getElementById("root")!).render(<AppRoot />);
