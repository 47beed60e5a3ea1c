import "./card-picks";
import "./drops";
import "./turn-devices";
