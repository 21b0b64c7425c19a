import { fireEvent, screen, waitFor } from "@testing-library/react";
import { expect, test } from "vitest";
import { routes } from "#shared/routes.ts";
