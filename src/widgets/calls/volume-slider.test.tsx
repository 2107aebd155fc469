// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { VolumeSlider, volumeShape } from "./VolumeSlider";

afterEach(cleanup);

// The first three numbers of a shape are percentages of the maximum. For 150 of 200 with the mark
// at 120, the part up to the mark is 120 / 200 = 60 and the part beyond it (150 - 120) / 200 = 15.
test.each([
  [150, 200, 120, { threshold: 60, filled: 60, over: 15, thumbPx: 17.5 }],
  [120, 200, 120, { threshold: 60, filled: 60, over: 0, thumbPx: 16 }],
  [40, 100, 100, { threshold: 100, filled: 40, over: 0, thumbPx: 14 }],
])("%s of %s with a mark at %s", (value, max, threshold, shape) => {
  expect(volumeShape(value, max, threshold)).toEqual(shape);
});

test("the keyboard changes the volume in steps of five", () => {
  const change = vi.fn();
  render(
    <VolumeSlider value={100} max={200} onValueChange={change} icon={null} label="Sensitivity" />,
  );
  fireEvent.keyDown(screen.getByRole("slider", { name: "Sensitivity" }), { key: "ArrowRight" });
  expect(change).toHaveBeenCalledWith(105);
});
