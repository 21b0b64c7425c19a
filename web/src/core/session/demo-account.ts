/** The default user of the demo sign-in. */
export const DEMO_ACCOUNT = { email: "demo@example.com", name: "Demo Seller" };
