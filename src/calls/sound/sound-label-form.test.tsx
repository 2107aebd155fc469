// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { TooltipProvider } from "@/ui/controls/Tooltip";
import { SoundLabelForm } from "./SoundLabelForm";

afterEach(cleanup);

test("a name is asked for, and has to fit the button with its emoji", async () => {
  const onSubmit = vi.fn(async () => {});
  const initial = { emoji: "🎉", name: "" };
  render(<SoundLabelForm initial={initial} submitLabel="Add" onSubmit={onSubmit} />, {
    wrapper: TooltipProvider,
  });
  const name = screen.getByLabelText("Name");
  const type = (value: string) => fireEvent.change(name, { target: { value } });
  const submit = () => fireEvent.click(screen.getByRole("button", { name: "Add" }));
  // Whoever goes to the emoji first hears no complaint yet.
  fireEvent.blur(name);
  // Leaving the empty field isn't enough for a complaint; the press on the button below is what
  // brings it.
  expect(screen.queryByRole("alert")).toBeNull();
  submit();
  expect(await screen.findByText(/^Enter a name/)).toBeTruthy();
  // The emoji, the blank and 31 letters make 33 code points, one over SOUND_LABEL_MAX. With 30
  // letters it is exactly 32, which passes.
  type("a".repeat(31));
  expect(await screen.findByText("Maximum 32 characters including the emoji")).toBeTruthy();
  type("a".repeat(30));
  await vi.waitFor(() => expect(screen.queryByRole("alert")).toBeNull());
  submit();
  // Once, although the button was pressed twice: the press with the empty name must not have got
  // through.
  await vi.waitFor(() => expect(onSubmit).toHaveBeenCalledOnce());
});
