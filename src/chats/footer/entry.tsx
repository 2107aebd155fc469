export { SidebarFooter } from "./SidebarFooter";
