import "./commands";
import "./drag";
import "./overlay";
