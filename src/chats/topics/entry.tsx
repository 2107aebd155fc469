export { ForumTopicList } from "./ForumTopicList";
