/** How many there are, where there is room for two digits: up to "99+". */
export const countText = (count: number): string => (count > 99 ? "99+" : String(count));
