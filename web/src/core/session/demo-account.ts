/** Who the demo sign-in signs in, unless somebody else is named. */
export const DEMO_ACCOUNT = { email: "demo@example.com", name: "Demo Seller" };
