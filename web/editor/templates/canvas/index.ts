import "./card-picks";
import "./drops";
