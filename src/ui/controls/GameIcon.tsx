import { AppWindow } from "lucide-react";
import { cn } from "@/ui/cn";
import { StackedIcons } from "./StackedIcons";

const sizes = { sm: "size-5 rounded-sm", md: "size-8 rounded-md" };

type GameIconProps = {
  /** The picture is a PNG in base64. */
  game: { iconBase64?: string };
  size?: keyof typeof sizes;
  className?: string;
};

/** The icon of a program that runs on this computer; its name stands beside it. */
export function GameIcon({ game, size = "sm", className }: GameIconProps) {
  const shared = { "data-slot": "game-icon", className: cn("shrink-0", sizes[size], className) };
  if (game.iconBase64) {
    return (
      <img src={`data:image/png;base64,${game.iconBase64}`} alt="" draggable={false} {...shared} />
    );
  }
  return (
    <span {...shared} className={cn("grid place-items-center bg-muted", shared.className)}>
      <AppWindow aria-hidden="true" className="size-3/5 stroke-2 text-muted-foreground" />
    </span>
  );
}

type GameIconStackProps = Pick<GameIconProps, "size"> & {
  games: readonly { name: string; startTime: number; iconBase64?: string }[];
  spreadOnHover?: boolean;
};

/** The icons of several running programs. */
export function GameIconStack({ games, size, ...props }: GameIconStackProps) {
  const items = games.map((game) => ({
    key: `${game.name}:${game.startTime}`,
    icon: <GameIcon game={game} size={size} />,
  }));
  return <StackedIcons items={items} {...props} />;
}
