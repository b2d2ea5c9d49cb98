import { createRoot } from "react-dom/client";
import "./frame/theme.css";

const root = document.getElementById("root");
if (root) createRoot(root).render(<p>Tolvo Law</p>);
