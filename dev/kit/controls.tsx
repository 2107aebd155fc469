/*
 * Lays out the sections for controls in one grid, in reading order; it holds no state and passes
 * no props, so each section brings its own samples.
 */
import { Buttons, IconButtons } from "./Buttons";
import { Choices, Ranges, Settings } from "./Choices";
import { Crop } from "./Crop";
import { Dates, Selects, TextFields } from "./Fields";
import { Layers } from "./Layers";
import { People } from "./People";
import { Surfaces } from "./Surfaces";

export function ControlSections() {
  return (
    <div id="controls" className="grid gap-x-10 md:grid-cols-3">
      <Buttons />
      <IconButtons />
      <TextFields />
      <Selects />
      <Choices />
      <Ranges />
      <Settings />
      <Dates />
      <People />
      <Crop />
      <Layers />
      <Surfaces />
    </div>
  );
}
