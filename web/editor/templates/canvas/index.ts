import "./card-picks";
import "./drops";
import "./shot-drops";
import "./turn-devices";
