export { FolderTabs } from "./FolderTabs";
