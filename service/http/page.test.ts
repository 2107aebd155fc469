import { expect, test } from "vitest";
import { startTestService } from "../testing";

test("an address that no disk could hold does the service no harm", async () => {
  const service = await startTestService();
  for (const path of ["a".repeat(5000), "assets/%00", "%"]) {
    expect((await fetch(service.url + path)).status).toBeLessThan(500);
  }
  await service.stop();
});
